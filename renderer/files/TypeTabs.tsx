import { listTypeTabs, type TypeTab } from '../fileList/kinds/typeTabs';
import { translate } from '../foundation/i18n/i18n';
import { TabStrip } from '../kit';

interface TypeTabsProps {
  tab: TypeTab;
  onChange: (tab: TypeTab) => void;
}

export const TypeTabs = ({ tab, onChange }: TypeTabsProps) => (
  <TabStrip label={translate('类型')} items={listTypeTabs()} activeKey={tab} onChange={onChange} />
);
