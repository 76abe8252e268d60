import { useRef, useState } from 'react';
import { messageOf } from '../../foundation/errors';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Checkbox, EllipsisText, KitIcon, ModalDialog } from '../../kit';
import { DirPickerDialog } from '../../picker/DirPickerDialog';
import type { DirPickerChoice } from '../../picker/FolderPicker';
import { useTransfer } from '../useTransfer';
import type { OfflineParsedPayload } from './OfflineInputDialog';
import { TorrentFileList } from './TorrentFileList';
import './OfflineDialogs.css';

interface OfflineFileSelectDialogProps {
  payload: OfflineParsedPayload;
  onSubmitted: () => void;
  onCancel: () => void;
}

/** Lets the files of a torrent be chosen, and where they go. Draw it only while it is open. */
export function OfflineFileSelectDialog({ payload, onSubmitted, onCancel }: OfflineFileSelectDialogProps) {
  const { torrentHex, fileList } = payload;
  const { submitOfflineBt } = useTransfer({ subscribeTasks: false });
  /** By their places in the list. */
  const [selected, setSelected] = useState<ReadonlySet<number>>(() => new Set(fileList.keys()));
  /** Without one the service has its own. */
  const [folder, setFolder] = useState<DirPickerChoice>();
  const [isPicking, setPicking] = useState(false);
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const saveButton = useRef<HTMLButtonElement>(null);
  const isAll = selected.size === fileList.length;

  const submit = async () => {
    if (!torrentHex || !selected.size) return;
    setError('');
    setBusy(true);
    try {
      await submitOfflineBt.runOrThrow({
        torrentHex,
        dirName: payload.dirName ?? '',
        isDefaultDir: !folder,
        pdirKey: folder?.pdirKey ?? '',
        ppdirKey: folder?.ppdirKey ?? '',
        fileList: fileList.filter((_file, index) => selected.has(index)),
      });
      onSubmitted();
    } catch (error) {
      setError(messageOf(error) || translate('提交失败'));
    } finally {
      setBusy(false);
    }
  };

  return (
    <ModalDialog
      open
      label={payload.name}
      title={
        <span className="offline-files__title">
          <KitIcon id="download" size={18} />
          <EllipsisText text={payload.name} />
        </span>
      }
      width={480}
      showClose={!isBusy}
      closeOnEsc={!isBusy}
      closeOnBackdrop={!isBusy}
      onClose={onCancel}
      initialFocus={saveButton}
      footer={
        <>
          <Button variant="outline" disabled={isBusy} onClick={onCancel}>
            {translate('取消')}
          </Button>
          <Button
            ref={saveButton}
            theme="primary"
            disabled={!selected.size}
            loading={isBusy}
            onClick={() => void submit()}
          >
            {isBusy
              ? translate('提交中...')
              : translate('保存({{selectedCount}})', { selectedCount: selected.size })}
          </Button>
        </>
      }
    >
      <div className="offline-files">
        <Checkbox
          label={translate('全选')}
          checked={isAll}
          mixed={selected.size > 0 && !isAll}
          onChange={() => setSelected(new Set(isAll ? [] : fileList.keys()))}
        />
        <TorrentFileList files={fileList} selected={selected} onSelect={setSelected} />
        <div className="offline-files__folder">
          <span>{translate('保存到：')}</span>
          <EllipsisText text={folder?.name ?? translate('Harbel/离线下载')} />
          <Button size="small" disabled={isBusy} onClick={() => setPicking(true)}>
            {translate('修改')}
          </Button>
        </div>
        {error && (
          <p className="offline-dialog__error" role="alert">
            {error}
          </p>
        )}
      </div>
      {isPicking && (
        <DirPickerDialog
          title={translate('保存到')}
          confirmText={translate('确定')}
          onConfirm={choice => {
            setFolder(choice);
            setPicking(false);
          }}
          onCancel={() => setPicking(false)}
        />
      )}
    </ModalDialog>
  );
}
