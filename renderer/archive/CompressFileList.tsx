import { type KeyboardEvent, useEffect, useRef } from 'react';
import type { ArchiveEntry } from '../drive/services/archiveTree';
import { FileTypeIcon } from '../fileList/controls/FileTypeIcon';
import { formatSize } from '../fileList/kinds/formatSize';
import { useVirtualWindow } from '../fileList/useVirtualWindow';
import { extOfName } from '../foundation/helpers/fileTypes';
import { translate } from '../foundation/i18n/i18n';
import { Checkbox, EllipsisText, joinClasses } from '../kit';
import './CompressFileList.css';

interface CompressFileListProps {
  nodes: readonly ArchiveEntry[];
  selectedPaths: ReadonlySet<string>;
  allSelected: boolean;
  onDirClick: (folder: ArchiveEntry) => void;
  onToggleSelect: (path: string) => void;
  onToggleAll: () => void;
}

const rowHeight = 40;
const controls = 'button, input';

/** What lies in one folder of an archive. Folders open, files can be selected. */
export function CompressFileList({ nodes, selectedPaths, ...props }: CompressFileListProps) {
  const body = useRef<HTMLDivElement>(null);
  const { startIndex, endIndex, topSpacer, bottomSpacer } = useVirtualWindow(body, {
    count: nodes.length,
    columns: 1,
    rowHeight,
  });
  // The row that led here is gone, and the focus with it.
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const first = body.current?.querySelector<HTMLElement>(controls) ?? list.current;
    first?.focus({ preventScroll: true });
  }, []);
  if (!nodes.length) {
    return (
      <div ref={list} tabIndex={-1} className="compress-list__empty">
        {translate('空目录')}
      </div>
    );
  }
  return (
    <div className="compress-list">
      <div className="compress-list__row compress-list__row--head">
        <Checkbox aria-label={translate('全选')} checked={props.allSelected} onChange={props.onToggleAll} />
        <span className="compress-list__name">{translate('名称')}</span>
        <span>{translate('大小')}</span>
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys go from one row's control to the next */}
      <div ref={body} className="compress-list__body" onKeyDown={moveFocus}>
        <div style={{ height: topSpacer }} />
        {nodes.slice(startIndex, endIndex).map(node => {
          const { path, name, isDir, size } = node;
          const content = (
            <>
              <FileTypeIcon type={isDir ? 'folder' : undefined} ext={extOfName(name)} size={20} />
              <EllipsisText className="compress-list__name" text={name} />
              <span>{size ? formatSize(size, 1) : '-'}</span>
            </>
          );
          const isSelected = selectedPaths.has(path);
          const className = joinClasses('compress-list__row', isSelected && 'compress-list__row--selected');
          return isDir ? (
            <button key={path} type="button" className={className} onClick={() => props.onDirClick(node)}>
              {content}
            </button>
          ) : (
            <div key={path} className={className}>
              <Checkbox aria-label={name} checked={isSelected} onChange={() => props.onToggleSelect(path)} />
              {content}
            </div>
          );
        })}
        <div style={{ height: bottomSpacer }} />
      </div>
    </div>
  );
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const all = [...event.currentTarget.querySelectorAll<HTMLElement>(controls)];
  all[all.indexOf(event.target as HTMLElement) + step]?.focus();
}
