import { useState } from 'react';
import { selectUserInfo } from '../../foundation/account/useUser';
import { translate } from '../../foundation/i18n/i18n';
import { useAppSelector } from '../../foundation/store/appState';
import { Button, Input, ModalDialog } from '../../kit';
import { attempt } from '../../kit/message/attempt';
import { showToast } from '../../kit/message/feedbackToast';
import { useShareDir } from './useShareDir';

/** Draw it only while it is open: each opening proposes a name. */
export function NewGroupDialog({ onClose }: { onClose: () => void }) {
  const { createShareDir } = useShareDir();
  const userNickname = useAppSelector(selectUserInfo)?.nickName ?? '';
  const [name, setName] = useState(() => translate('{{userNickname}}创建的共享组', { userNickname }));
  const isBusy = createShareDir.state.status === 'pending';
  const create = async () => {
    if (!name.trim() || isBusy) return;
    const isDone = await attempt(
      () => createShareDir.runOrThrow(name.trim()),
      () => translate('创建失败'),
    );
    if (!isDone) return;
    showToast(translate('创建成功'));
    onClose();
  };
  return (
    <ModalDialog
      open
      title={translate('新建共享组')}
      onClose={onClose}
      footer={
        <>
          <Button variant="outline" onClick={onClose}>
            {translate('取消')}
          </Button>
          <Button theme="primary" disabled={!name.trim()} loading={isBusy} onClick={() => void create()}>
            {translate('确定')}
          </Button>
        </>
      }
    >
      <Input
        aria-label={translate('新建共享组')}
        placeholder={translate('请输入共享组名称')}
        value={name}
        onChange={setName}
        onFocus={({ target }) => target.select()}
        onEnter={() => void create()}
      />
    </ModalDialog>
  );
}
