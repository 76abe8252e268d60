import { translate } from '../../foundation/i18n/i18n';
import { SegmentedSwitch } from '../../kit';

export type ViewMode = 'list' | 'grid';

interface ViewSwitchProps {
  mode: ViewMode;
  /** Without it there is no other view, and none is offered. */
  onChange?: (mode: ViewMode) => void;
}

export function ViewSwitch({ mode, onChange }: ViewSwitchProps) {
  const views = [
    { key: 'list', label: translate('列表视图'), icon: 'view-list', tip: translate('列表') },
    { key: 'grid', label: translate('宫格视图'), icon: 'view-grid', tip: translate('缩略图') },
  ] as const;
  return (
    <SegmentedSwitch
      ariaLabel={translate('视图切换')}
      options={views.filter(({ key }) => onChange || key === mode)}
      value={mode}
      onChange={mode => onChange?.(mode)}
    />
  );
}
