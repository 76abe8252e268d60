import { useRef, useState } from 'react';
import { FileThumb } from '../../fileList/controls/FileThumb';
import { useInfiniteScrollSentinel } from '../../fileList/useInfiniteScrollSentinel';
import { useVirtualWindow } from '../../fileList/useVirtualWindow';
import { extOfName } from '../../foundation/helpers/fileTypes';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Loading, ModalDialog } from '../../kit';

import type { AlbumPhoto } from '../records';
import './CoverPickerDialog.css';

/** In pixels, as the styles draw them. */
const size = 64;
const gap = 8;

interface CoverPickerDialogProps {
  /** Those that are loaded so far. */
  photos: readonly AlbumPhoto[];
  albumName: string;
  /** Also while a page that failed waits to be asked for again. */
  loading?: boolean;
  finished?: boolean;
  onLoadMore: () => void;
  onConfirm: (photo: AlbumPhoto) => void;
  onCancel: () => void;
}

/** Lets the user choose one photo of an album as its cover. */
export function CoverPickerDialog(props: CoverPickerDialogProps) {
  const { photos, albumName, loading = false, finished = true, onLoadMore, onConfirm, onCancel } = props;
  const [chosen, setChosen] = useState<string>();
  const photo = photos.find(each => each.key === chosen);

  const list = useRef<HTMLDivElement>(null);
  const { startIndex, endIndex, topSpacer, bottomSpacer } = useVirtualWindow(list, {
    count: photos.length,
    columns: 6,
    rowHeight: size + gap,
  });
  const marker = useInfiniteScrollSentinel(() => !loading && onLoadMore(), { rootMargin: '100px' });

  return (
    <ModalDialog
      open
      title={[translate('更改封面'), albumName].filter(Boolean).join(' · ')}
      width={480}
      initialFocus={list}
      onClose={onCancel}
      footer={
        <>
          <Button variant="outline" onClick={onCancel}>
            {translate('取消')}
          </Button>
          <Button theme="primary" disabled={!photo} onClick={() => photo && onConfirm(photo)}>
            {translate('确定')}
          </Button>
        </>
      }
    >
      <div ref={list} className="cover-picker" tabIndex={-1}>
        <div style={{ height: topSpacer }} />
        <div className="cover-picker__photos">
          {photos.slice(startIndex, endIndex).map(({ key, filename, thumbUrl }) => (
            <label key={key} className="cover-picker__photo">
              <input
                type="radio"
                name="cover"
                aria-label={filename}
                checked={key === chosen}
                onChange={() => setChosen(key)}
              />
              <FileThumb src={thumbUrl} fallbackExt={extOfName(filename)} size={size} />
            </label>
          ))}
        </div>
        <div style={{ height: bottomSpacer }} />
        {/* A new marker after each page: the old one may never have left the view. */}
        {!finished && <span key={`${photos.length} ${loading}`} ref={marker} />}
        {loading && <Loading size="small" text={translate('加载中...')} />}
      </div>
    </ModalDialog>
  );
}
