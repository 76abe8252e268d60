import { useRef, useState } from 'react';
import { FileTypeIcon } from '../../fileList/controls/FileTypeIcon';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Checkbox, EllipsisText, Input, ModalDialog } from '../../kit';
import type { DownloadPathChoice, DownloadPathPrompt } from './downloadPathPrompt';
import './DownloadPathDialog.css';

interface DownloadPathDialogProps extends DownloadPathPrompt {
  /** Answers nothing when no folder was chosen. */
  onPickDirectory: (shown: string) => Promise<string | undefined>;
  onConfirm: (choice: DownloadPathChoice) => void;
  onCancel: () => void;
}

/** Asks where to save a download. Draw it only while it is open. */
export function DownloadPathDialog({
  fileName,
  fileExt,
  isDir,
  fileCount,
  ...props
}: DownloadPathDialogProps) {
  const [savePath, setSavePath] = useState(props.defaultPath);
  const [setAsDefault, setSetAsDefault] = useState(false);
  const [isPicking, setPicking] = useState(false);
  const confirmButton = useRef<HTMLButtonElement>(null);
  const isSingle = fileCount === 1;
  const kind = isSingle ? (isDir ? 'folder' : undefined) : 'multi-doc';

  const pick = async () => {
    setPicking(true);
    const picked = await props.onPickDirectory(savePath).catch(() => undefined);
    if (picked) setSavePath(picked);
    setPicking(false);
  };

  return (
    <ModalDialog
      open
      title={translate('下载到')}
      width={480}
      closeOnEsc
      closeOnBackdrop
      onClose={props.onCancel}
      initialFocus={confirmButton}
      footer={
        <>
          <Button variant="outline" onClick={props.onCancel}>
            {translate('取消')}
          </Button>
          <Button
            ref={confirmButton}
            theme="primary"
            disabled={!savePath}
            onClick={() => props.onConfirm({ savePath, setAsDefault })}
          >
            {translate('下载')}
          </Button>
        </>
      }
    >
      <div className="vd-download-confirm">
        <div className="vd-download-confirm__row">
          <FileTypeIcon type={kind} ext={fileExt} size={32} />
          <EllipsisText text={isSingle ? fileName : translate('{{fileCount}} 个文件', { fileCount })} />
        </div>
        <div className="vd-download-confirm__row">
          <Input
            className="vd-download-confirm__path"
            readOnly
            value={savePath}
            placeholder={translate('请选择下载路径')}
            aria-label={translate('下载到')}
          />
          <Button disabled={isPicking} onClick={() => void pick()}>
            {isPicking ? translate('选择中...') : translate('修改')}
          </Button>
        </div>
        <Checkbox label={translate('设为默认路径')} checked={setAsDefault} onChange={setSetAsDefault} />
      </div>
    </ModalDialog>
  );
}
