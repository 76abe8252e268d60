import { useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Checkbox, ModalDialog } from '../../kit';
import './ConflictDialog.css';

interface ConflictDialogProps {
  conflictName: string;
  isFolder: boolean;
  /** Nothing can take its place. */
  isBlocked?: boolean;
  onReplace: (applyAll: boolean) => void;
  onSkip: (applyAll: boolean) => void;
  onCancel: () => void;
}

/** The next question stands at the same place, where it would get the second click of a double-click. */
const once =
  (answer: () => void) =>
  ({ detail }: { detail: number }) => {
    if (detail <= 1) answer();
  };

/** A name that is to be uploaded is taken already. */
export function ConflictDialog(props: ConflictDialogProps) {
  const { conflictName, isFolder, isBlocked, onReplace, onSkip, onCancel } = props;
  const [isForAll, setForAll] = useState(false);
  const text = useRef<HTMLDivElement>(null);
  const question = isBlocked
    ? '这里已有名为 "{{conflictName}}" 的文件，同名文件夹无法上传。请重命名其中一个后再试。'
    : isFolder
      ? '文件夹 "{{conflictName}}" 已存在，您是否希望与已有文件夹合并？'
      : '文件 "{{conflictName}}" 已存在，是否需要替换呢？';
  return (
    <ModalDialog
      open
      isQuestion
      title={isFolder ? translate('同名文件夹') : translate('同名文件')}
      width={440}
      // It comes when the service has looked: the next key or click may have been meant for the page.
      initialFocus={text}
      closeOnBackdrop={false}
      onClose={onCancel}
      footer={
        <>
          <div className="conflict-dialog__all">
            <Checkbox checked={isForAll} label={translate('应用到全部')} onChange={setForAll} />
          </div>
          <Button variant="outline" onClick={once(onCancel)}>
            {translate('取消')}
          </Button>
          <Button onClick={once(() => onSkip(isForAll))}>{translate('跳过')}</Button>
          {!isBlocked && (
            <Button theme="primary" onClick={once(() => onReplace(isForAll))}>
              {isFolder ? translate('合并') : translate('替换')}
            </Button>
          )}
        </>
      }
    >
      <div ref={text} className="conflict-dialog__question" tabIndex={-1}>
        {translate(question, { conflictName })}
        {isFolder && <p>{translate('其中的同名文件将被替换。')}</p>}
      </div>
    </ModalDialog>
  );
}
