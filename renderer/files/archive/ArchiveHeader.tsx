import type { ReactNode } from 'react';
import type { BatchAction } from '../../fileList/controls/BatchActionBar';
import { Breadcrumb } from '../../fileList/controls/Breadcrumb';
import type { BreadcrumbItem } from '../../fileList/controls/collapseBreadcrumb';
import { PageHeader } from '../../fileList/controls/PageHeader';
import { SortMenu } from '../../fileList/controls/SortMenu';
import { type ViewMode, ViewSwitch } from '../../fileList/controls/ViewSwitch';
import type { SortSpec } from '../../fileList/kinds/itemOrder';
import { translate } from '../../foundation/i18n/i18n';
import { Button, EllipsisText } from '../../kit';
import type { ArchiveWalk } from './useArchiveWalk';

export interface ArchiveHeaderProps {
  walk: ArchiveWalk;
  /** The way to the archive. */
  folders: BreadcrumbItem[];
  /** Into the open folder, and elsewhere. */
  unpacking: BatchAction[];
  /** More buttons. */
  tools?: ReactNode;
  viewMode: ViewMode;
  onViewModeChange: (mode: ViewMode) => void;
  sort: SortSpec;
  onSortChange: (sort: SortSpec) => void;
}

export function ArchiveHeader({ walk, folders, viewMode, ...props }: ArchiveHeaderProps) {
  const { leave, jumpTo, browser } = walk;
  const { archiveItem, crumbs } = browser;
  const [here, elsewhere] = props.unpacking;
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
          {props.tools}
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
