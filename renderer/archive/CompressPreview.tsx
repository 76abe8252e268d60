import { useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { Breadcrumb } from '../fileList/controls/Breadcrumb';
import { formatSize } from '../fileList/kinds/formatSize';
import { translate } from '../foundation/i18n/i18n';
import { Button, EllipsisText, Loading, ModalDialog } from '../kit';
import { CompressFileList } from './CompressFileList';
import type { ArchiveBrowser } from './useArchiveBrowser';
import './CompressPreview.css';

interface CompressPreviewProps {
  open: boolean;
  item: DiskItem;
  browser: ArchiveBrowser;
  onClose: () => void;
  /** No paths stand for the whole archive. */
  onDecompress: (paths: string[]) => void;
}

const none: ReadonlySet<string> = new Set();

/** An archive in a dialog, folder by folder. */
export function CompressPreview({ open, item, browser, onClose, onDecompress }: CompressPreviewProps) {
  const { crumbs, entries, loading, error, jumpTo, enterDir } = browser;
  const [selected, setSelected] = useState(none);
  const files = entries.filter(({ isDir }) => !isDir);
  const allSelected = entries.length > 0 && files.every(({ path }) => selected.has(path));
  const isListed = !loading && error === undefined;

  const toggle = (path: string) => {
    const toggled = new Set(selected);
    if (!toggled.delete(path)) toggled.add(path);
    setSelected(toggled);
  };
  return (
    <ModalDialog
      open={open}
      title={
        <span className="compress-preview__title">
          <EllipsisText text={item.name} />
          <span>({formatSize(item.size, 1)})</span>
        </span>
      }
      label={item.name}
      width={640}
      closeOnEsc
      closeOnBackdrop={false}
      onClose={onClose}
      footer={
        isListed && (
          <Button theme="primary" onClick={() => onDecompress([...selected])}>
            {selected.size ? translate('解压({{size}})项', { size: selected.size }) : translate('解压全部')}
          </Button>
        )
      }
    >
      <Breadcrumb
        items={crumbs.map(({ name, path }, index) => ({
          key: path,
          label: index ? name : translate('根目录'),
          onClick() {
            setSelected(none);
            jumpTo(index);
          },
        }))}
      />
      <div className="compress-preview__body">
        {isListed ? (
          <CompressFileList
            // Another folder begins at its top.
            key={crumbs.at(-1)?.path}
            nodes={entries}
            selectedPaths={selected}
            allSelected={allSelected}
            onDirClick={folder => {
              setSelected(none);
              enterDir(folder);
            }}
            onToggleSelect={toggle}
            onToggleAll={() => setSelected(allSelected ? none : new Set(files.map(({ path }) => path)))}
          />
        ) : (
          <div className="compress-preview__notice" role="status">
            {loading ? <Loading text={translate('正在解析压缩包…')} /> : error}
          </div>
        )}
      </div>
    </ModalDialog>
  );
}
