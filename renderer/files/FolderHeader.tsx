import type { DirPathEntry } from '../drive/records';
import { Breadcrumb } from '../fileList/controls/Breadcrumb';
import { PageHeader } from '../fileList/controls/PageHeader';
import { SortMenu } from '../fileList/controls/SortMenu';
import { type ViewMode, ViewSwitch } from '../fileList/controls/ViewSwitch';
import type { FileActions } from '../fileList/fileMenus';
import type { SortSpec } from '../fileList/kinds/itemOrder';
import { type DocSubTab, docSubTabItems, type TypeTab } from '../fileList/kinds/typeTabs';
import { translate } from '../foundation/i18n/i18n';
import type { OnlineDocumentKind } from '../foundation/page/navigationBus';
import { TabStrip } from '../kit';
import { NewMenu } from './NewMenu';
import { TypeTabs } from './TypeTabs';
import { UploadMenu } from './UploadMenu';

interface FolderHeaderProps {
  path: readonly DirPathEntry[];
  onJump: (index: number) => void;
  typeTab: TypeTab;
  onTypeTabChange: (tab: TypeTab) => void;
  docSubTab: DocSubTab;
  onDocSubTabChange: (tab: DocSubTab) => void;
  viewMode: ViewMode;
  onViewModeChange: (mode: ViewMode) => void;
  sort: SortSpec;
  onSortChange: (sort: SortSpec) => void;
  /** Of the page. */
  actions: FileActions;
  onNewFolder: () => void;
  onNewDocument: (kind: OnlineDocumentKind) => void;
}

export function FolderHeader({ path, typeTab, viewMode, ...props }: FolderHeaderProps) {
  return (
    <>
      <PageHeader
        name={path.length > 1 ? undefined : translate('文件')}
        metaSlot={
          <>
            <UploadMenu {...props.actions} />
            <NewMenu onFolder={props.onNewFolder} onDocument={props.onNewDocument} actions={props.actions} />
          </>
        }
        titleSlot={
          path.length > 1 ? (
            <Breadcrumb
              items={path.map(({ key, name }, index) => ({
                key,
                // The language may have changed since the path was walked.
                label: index ? name : translate('全部'),
                onClick: index < path.length - 1 ? () => props.onJump(index) : undefined,
              }))}
            />
          ) : (
            <TypeTabs tab={typeTab} onChange={props.onTypeTabChange} />
          )
        }
        actionsSlot={
          <>
            {viewMode === 'grid' && <SortMenu sort={props.sort} onChange={props.onSortChange} />}
            <ViewSwitch mode={viewMode} onChange={props.onViewModeChange} />
          </>
        }
      />
      {typeTab === 'doc' && (
        <div className="files-page__sub-tabs">
          <TabStrip
            label={translate('文档')}
            items={docSubTabItems()}
            activeKey={props.docSubTab}
            onChange={props.onDocSubTabChange}
          />
        </div>
      )}
    </>
  );
}
