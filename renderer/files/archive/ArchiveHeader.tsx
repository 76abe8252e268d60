import type { BatchAction } from '../../fileList/controls/BatchActionBar';
import { Breadcrumb } from '../../fileList/controls/Breadcrumb';
import { PageHeader } from '../../fileList/controls/PageHeader';
import { SortMenu } from '../../fileList/controls/SortMenu';
import { type ViewMode, ViewSwitch } from '../../fileList/controls/ViewSwitch';
import type { SortSpec } from '../../fileList/kinds/itemOrder';
import { translate } from '../../foundation/i18n/i18n';
import { Button, EllipsisText } from '../../kit';
import type { ArchiveWalk } from './useArchiveWalk';

interface ArchiveHeaderProps {
  walk: ArchiveWalk;
  /** Into the open folder, and elsewhere. */
  unpacking: BatchAction[];
  viewMode: ViewMode;
  onViewModeChange: (mode: ViewMode) => void;
  sort: SortSpec;
  onSortChange: (sort: SortSpec) => void;
}

export function ArchiveHeader({ walk, viewMode, ...props }: ArchiveHeaderProps) {
  const { path, leave, jumpTo, browser } = walk;
  const { archiveItem, crumbs } = browser;
  const [here, elsewhere] = props.unpacking;
  const folders = path.map(({ key, name }, index) => ({
    key: `dir:${key}`,
    // The language may have changed since the path was walked.
    label: index ? name : translate('全部'),
    onClick: () => leave(index),
  }));
  const inside = crumbs.map(({ name, path }, index) => ({
    key: `arc:${path}`,
    label: name,
    onClick: index < crumbs.length - 1 ? () => jumpTo(index) : undefined,
  }));
  return (
    <PageHeader
      metaSlot={
        <>
          <Button theme="primary" onClick={here?.onClick}>
            {translate('解压到此处')}
          </Button>
          <Button onClick={elsewhere?.onClick}>{translate('解压到')}</Button>
          <Button onClick={() => leave()}>{translate('退出')}</Button>
          <EllipsisText className="archive-page__name" text={archiveItem?.name ?? ''} />
        </>
      }
      titleSlot={<Breadcrumb items={[...folders, ...inside]} />}
      actionsSlot={
        <>
          {viewMode === 'grid' && <SortMenu sort={props.sort} onChange={props.onSortChange} />}
          <ViewSwitch mode={viewMode} onChange={props.onViewModeChange} />
        </>
      }
    />
  );
}
