import { translate } from '../../foundation/i18n/i18n';
import { SegmentedSwitch } from '../../kit';

export type ViewMode = 'list' | 'grid';

interface ViewSwitchProps {
  mode: ViewMode;
  /** Without it there is no other view. */
  onChange?: (mode: ViewMode) => void;
}

export const ViewSwitch = ({ mode, onChange }: ViewSwitchProps) => (
  <SegmentedSwitch
    ariaLabel={translate('视图切换')}
    options={[
      { key: 'list', label: translate('列表视图'), icon: 'view-list', tip: translate('列表') },
      { key: 'grid', label: translate('宫格视图'), icon: 'view-grid', tip: translate('缩略图') },
    ]}
    value={mode}
    disabled={!onChange}
    onChange={mode => onChange?.(mode)}
  />
);
