import { useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { attempt } from '../../kit/message/attempt';
import { showToast } from '../../kit/message/feedbackToast';
import type { ShareItem } from '../records';
import { randomShareCode } from '../shareLinks';
import { ExtractCodeDialog } from './ExtractCodeDialog';
import { useShare } from './useShare';

const usualLength = 6;

/** Gives a link a code, another one, or none. */
export function useCodeDialog() {
  const { createSharePassword, modifySharePassword, cancelSharePassword } = useShare();
  const [link, setLink] = useState<ShareItem>();
  const [isOpen, setOpen] = useState(false);
  const [code, setCode] = useState('');
  /** Tells the openings apart: a late success ends only its own. */
  const turn = useRef(0);
  const hasCode = Boolean(link?.sharePwd);

  const change = async (send: () => Promise<unknown>, done: string, failed: string) => {
    const mine = turn.current;
    if (!(await attempt(send, failed)) || mine !== turn.current) return;
    showToast(done);
    setOpen(false);
  };
  const confirm = (shareKey: string) =>
    hasCode
      ? change(
          () => modifySharePassword.runOrThrow({ shareKey, newPwd: code }),
          translate('提取码已修改'),
          translate('操作失败'),
        )
      : change(
          () => createSharePassword.runOrThrow({ shareKey, pwd: code }),
          translate('提取码已创建'),
          translate('操作失败'),
        );
  const remove = (shareKey: string) =>
    change(
      () => cancelSharePassword.runOrThrow(shareKey),
      translate('已取消提取码'),
      translate('取消提取码失败'),
    );
  const actions = [createSharePassword, modifySharePassword, cancelSharePassword];

  return {
    editCode(item: ShareItem): void {
      turn.current += 1;
      setLink(item);
      setCode(item.sharePwd || randomShareCode());
      setOpen(true);
    },
    codeDialog: link && (
      <ExtractCodeDialog
        open={isOpen}
        title={hasCode ? translate('修改提取码') : translate('创建提取码')}
        password={code}
        length={Math.max(usualLength, link.sharePwd.length)}
        canCancelEncryption={hasCode}
        loading={actions.some(({ state }) => state.status === 'pending')}
        onPasswordChange={setCode}
        onConfirm={() => void confirm(link.shareKey)}
        onCancelEncryption={() => void remove(link.shareKey)}
        onCancel={() => setOpen(false)}
      />
    ),
  };
}
