import { type Ref, useEffect, useRef, useState } from 'react';
import { archiveRetCodes } from '../drive/services/archiveLimits';
import type { DecompressStatus } from '../drive/services/DiskPreviewService';
import { translate } from '../foundation/i18n/i18n';
import { Button, Input, KitIcon, ModalDialog, ProgressBar, selectOnEntry } from '../kit';
import './DecompressProgress.css';

interface DecompressProgressProps {
  visible: boolean;
  /** In percent. */
  progress: number;
  status: DecompressStatus;
  totalFileNum?: number;
  succFileNum?: number;
  /** A return code that the user can do something about. */
  errorCode?: number;
  isUnanswered?: boolean;
  onCancel: () => void;
  onComplete: () => void;
  onPasswordSubmit: (password: string) => void;
  onOpenVip: () => void;
}

const { ENCRYPTED, PASSWORD_WRONG, SPACE_INSUFFICIENT } = archiveRetCodes;

/** Shows how the unpacking of an archive goes, and what it needs. */
export function DecompressProgress({ visible, ...props }: DecompressProgressProps) {
  const [password, setPassword] = useState('');
  const { status, errorCode, isUnanswered, onCancel, onComplete } = props;
  const state = stateOf(status, errorCode, isUnanswered);
  // While it runs, no button has the focus: the key that began it may still be down.
  const progress = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (state === 'running') progress.current?.focus();
  }, [state]);
  const submit = () => password && props.onPasswordSubmit(password);
  const closeButton = (
    <Button key={state} autoFocus variant="outline" onClick={onCancel}>
      {translate('关闭')}
    </Button>
  );
  const { title, body, footer } = {
    running: () => ({
      title: translate('正在解压...'),
      body: <Progress {...props} ref={progress} />,
      footer: (
        <Button variant="outline" onClick={onCancel}>
          {translate('取消')}
        </Button>
      ),
    }),
    done: () => ({
      title: translate('解压成功'),
      body: (
        <p className="decompress decompress--done">
          <KitIcon id="check-circle-filled" size="large" />
          {translate('文件已保存到目标文件夹')}
        </p>
      ),
      footer: (
        <Button key={state} autoFocus theme="primary" onClick={onComplete}>
          {translate('完成')}
        </Button>
      ),
    }),
    password: () => {
      const isWrong = errorCode === PASSWORD_WRONG;
      const wrong = translate('输入有误，请重新输入');
      return {
        title: translate('请输入压缩包密码'),
        body: (
          <Input
            autoFocus
            password
            autoComplete="off"
            aria-label={translate('输入密码')}
            placeholder={isWrong ? wrong : translate('输入密码')}
            // Once the field is empty, the same stands in it.
            error={isWrong && password ? wrong : undefined}
            value={password}
            onChange={setPassword}
            {...selectOnEntry}
            onEnter={submit}
          />
        ),
        footer: (
          <>
            <Button variant="outline" onClick={onCancel}>
              {translate('取消')}
            </Button>
            <Button theme="primary" disabled={!password} onClick={submit}>
              {translate('确认')}
            </Button>
          </>
        ),
      };
    },
    noSpace: () => ({
      title: translate('存储空间不足'),
      body: <p className="decompress">{translate('升级超级会员尊享更大存储空间')}</p>,
      footer: (
        <>
          {closeButton}
          <Button theme="lamp" onClick={props.onOpenVip}>
            {translate('开通会员')}
          </Button>
        </>
      ),
    }),
    unknown: () => ({
      title: translate('解压结果未知'),
      body: <p className="decompress">{translate('网络不可用，文件可能仍会出现在目标文件夹，请稍后查看')}</p>,
      footer: closeButton,
    }),
    failed: () => ({
      title: translate('解压失败'),
      body: <p className="decompress">{translate('可以尝试下载后用其它应用打开')}</p>,
      footer: closeButton,
    }),
  }[state]();
  return (
    <ModalDialog
      open={visible}
      title={title}
      showClose={false}
      closeOnEsc
      closeOnBackdrop={false}
      initialFocus={progress}
      onClose={state === 'done' ? onComplete : onCancel}
      footer={footer}
    >
      {body}
    </ModalDialog>
  );
}

function stateOf(status: DecompressStatus, errorCode: number | undefined, isUnanswered = false) {
  if (status === 'done') return 'done';
  if (status !== 'failed') return 'running';
  if (errorCode === ENCRYPTED || errorCode === PASSWORD_WRONG) return 'password';
  if (errorCode === SPACE_INSUFFICIENT) return 'noSpace';
  return isUnanswered ? 'unknown' : 'failed';
}

interface ProgressProps extends Pick<DecompressProgressProps, 'progress' | 'totalFileNum' | 'succFileNum'> {
  ref: Ref<HTMLDivElement>;
}

function Progress({ progress, totalFileNum, succFileNum = 0, ref }: ProgressProps) {
  const percent = Math.min(100, Math.max(0, progress));
  return (
    <div ref={ref} tabIndex={-1} className="decompress decompress--running">
      <ProgressBar value={percent / 100} label={translate('解压进度')} />
      <span>{Math.round(percent)}%</span>
      {totalFileNum !== undefined && (
        <span className="decompress__count">
          {translate('{{done}} / {{totalFileNum}} 项', { done: succFileNum, totalFileNum })}
        </span>
      )}
    </div>
  );
}
