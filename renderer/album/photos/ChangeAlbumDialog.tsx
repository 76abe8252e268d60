import { useState } from 'react';
import { FileThumb } from '../../fileList/controls/FileThumb';
import { translate } from '../../foundation/i18n/i18n';
import { Button, EllipsisText, KitIcon, ModalDialog } from '../../kit';
import type { AlbumGroup } from '../records';
import './ChangeAlbumDialog.css';

interface ChangeAlbumDialogProps {
  /** Where the photos are now. */
  albumName: string;
  targets: readonly AlbumGroup[];
  onConfirm: (target: AlbumGroup) => Promise<void>;
  onClose: () => void;
}

/** Asks which album photos are to go to. */
export function ChangeAlbumDialog({ albumName, targets, onConfirm, onClose }: ChangeAlbumDialogProps) {
  const [targetId, setTargetId] = useState<number>();
  const target = targets.find(({ groupId }) => groupId === targetId);
  const [isMoving, setMoving] = useState(false);
  const confirm = async () => {
    setMoving(true);
    await onConfirm(target!);
    setMoving(false);
  };
  return (
    <ModalDialog
      open
      title={`${translate('更改相册')} · ${albumName}`}
      width={480}
      onClose={onClose}
      footer={
        <>
          <Button variant="outline" onClick={onClose}>
            {translate('取消')}
          </Button>
          <Button theme="primary" disabled={!target} loading={isMoving} onClick={() => void confirm()}>
            {translate('确定')}
          </Button>
        </>
      }
    >
      <div className="album-choice" role="radiogroup" aria-label={translate('更改相册')}>
        {targets.map(album => (
          <label key={album.groupId} className="album-choice__album">
            <input
              type="radio"
              name="album"
              checked={album === target}
              onChange={() => setTargetId(album.groupId)}
            />
            <span className="album-choice__cover">
              {album.groupId !== 0 && album.coverUrl ? (
                <FileThumb src={album.coverUrl} size={64} />
              ) : (
                // Whole characters, also those that take two units.
                [...album.groupName].slice(0, album.groupId === 0 ? undefined : 2)
              )}
              <KitIcon id="check" size={12} strokeWidth={3} />
            </span>
            <EllipsisText text={album.groupName} />
          </label>
        ))}
      </div>
    </ModalDialog>
  );
}
