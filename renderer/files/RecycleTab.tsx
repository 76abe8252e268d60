import { useNavigate } from 'react-router';
import { PageHeader } from '../fileList/controls/PageHeader';
import type { TypeTab } from '../fileList/kinds/typeTabs';
import { translate } from '../foundation/i18n/i18n';
import type { FilesNavState } from '../foundation/page/navigationBus';
import { Button } from '../kit';
import { RecycleList } from '../recycle/RecycleList';
import { useRecycleBin } from '../recycle/useRecycleBin';
import { NewMenu } from './NewMenu';
import { TypeTabs } from './TypeTabs';

interface RecycleTabProps {
  tab: TypeTab;
  onTabChange: (tab: TypeTab) => void;
}

/** The recycle bin among the files. No tab leads here any more, but accounts may have it in their settings. */
export function RecycleTab({ tab, onTabChange }: RecycleTabProps) {
  const bin = useRecycleBin();
  const navigate = useNavigate();
  const createFolder = () => {
    const state: FilesNavState = { triggerCreateFolder: true };
    void navigate('/files/all', { state });
  };
  return (
    <RecycleList bin={bin}>
      <PageHeader
        name={translate('文件')}
        metaSlot={
          <>
            <NewMenu onFolder={createFolder} />
            <Button icon="delete" onClick={bin.askToClear}>
              {translate('清除全部')}
            </Button>
          </>
        }
        titleSlot={<TypeTabs tab={tab} onChange={onTabChange} />}
      />
    </RecycleList>
  );
}
