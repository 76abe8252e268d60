import { listTypeTabs, type TypeTab } from '../fileList/kinds/typeTabs';
import { translate } from '../foundation/i18n/i18n';
import { TabStrip } from '../kit';
import { beaconCategoryTab } from '../telemetry/usageBeacon';

interface TypeTabsProps {
  tab: TypeTab;
  onChange: (tab: TypeTab) => void;
}

export function TypeTabs({ tab, onChange }: TypeTabsProps) {
  const choose = (next: TypeTab) => {
    beaconCategoryTab(next);
    onChange(next);
  };
  return <TabStrip label={translate('类型')} items={listTypeTabs()} activeKey={tab} onChange={choose} />;
}
