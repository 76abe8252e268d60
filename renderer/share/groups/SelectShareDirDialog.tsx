import { useState } from 'react';
import { ListContent } from '../../fileList/controls/ListContent';
import { translate } from '../../foundation/i18n/i18n';
import { Avatar, Button, EllipsisText, Input, KitIcon, ModalDialog } from '../../kit';
import { attempt } from '../../kit/message/attempt';
import type { ShareDirGroup } from '../records';
import type { ShareDirState } from '../shareDirSlice';
import './SelectShareDirDialog.css';

interface SelectShareDirDialogProps {
  open: boolean;
  groups: ShareDirState;
  onRetry: () => unknown;
  /** The caller's list gets the new group. */
  onCreateShareDir: (name: string) => Promise<unknown>;
  createLoading: boolean;
  onConfirm: (group: ShareDirGroup) => void;
  confirmLoading: boolean;
  onClose: () => void;
}

/** The dialog has been open for a while, and gives its focus to nobody. */
const takeFocus = (control: HTMLElement | null) => control?.focus();

/** Lets a share group be chosen, or made. The choice is still there when the dialog opens again. */
export function SelectShareDirDialog({ open, groups, createLoading, ...props }: SelectShareDirDialogProps) {
  const { items, error } = groups;
  const [chosenKey, setChosenKey] = useState('');
  /** Of the group that is being made; null once somebody has come back from that. */
  const [newName, setNewName] = useState<string | null>();
  const chosen = items.find(({ dirKey }) => dirKey === chosenKey);

  if (typeof newName === 'string') {
    const name = newName.trim();
    const stopCreating = () => setNewName(null);
    const create = async () => {
      if (!name || createLoading) return;
      const isMade = await attempt(
        () => props.onCreateShareDir(name),
        reason => reason || translate('创建共享组失败'),
      );
      if (!isMade) return;
      // Whoever has just made a group doesn't mean the one before.
      setChosenKey('');
      stopCreating();
    };
    return (
      <ModalDialog
        open={open}
        title={translate('创建共享组')}
        width={420}
        onClose={stopCreating}
        footer={
          <>
            <Button variant="outline" onClick={stopCreating}>
              {translate('取消')}
            </Button>
            <Button theme="primary" disabled={!name} loading={createLoading} onClick={() => void create()}>
              {translate('完成')}
            </Button>
          </>
        }
      >
        <Input
          ref={takeFocus}
          aria-label={translate('创建共享组')}
          placeholder={translate('请输入共享组名称')}
          value={newName}
          onChange={setNewName}
          onEnter={() => void create()}
        />
      </ModalDialog>
    );
  }

  return (
    <ModalDialog
      open={open}
      title={translate('选择共享组')}
      width={420}
      onClose={props.onClose}
      footer={
        <>
          <Button
            ref={newName === null ? takeFocus : undefined}
            className="group-choice__new"
            variant="text"
            icon="add"
            onClick={() => setNewName('')}
          >
            {translate('创建共享组')}
          </Button>
          <Button variant="outline" onClick={props.onClose}>
            {translate('取消')}
          </Button>
          <Button
            theme="primary"
            disabled={!chosen}
            loading={props.confirmLoading}
            onClick={() => props.onConfirm(chosen!)}
          >
            {translate('确定')}
          </Button>
        </>
      }
    >
      <div className="group-choice">
        <ListContent
          count={items.length}
          isLoading={!groups.initialized}
          failure={
            error === undefined ? undefined : { message: translate('共享组列表请求失败'), reason: error }
          }
          empty={{ title: translate('暂无共享组') }}
          onRetry={props.onRetry}
        >
          {items.map(({ dirKey, dirName, createUserLogo }) => (
            <button
              key={dirKey}
              type="button"
              className="group-choice__group"
              aria-pressed={dirKey === chosenKey}
              onClick={() => setChosenKey(dirKey === chosenKey ? '' : dirKey)}
            >
              <Avatar src={createUserLogo || undefined} name={dirName} />
              <EllipsisText text={dirName} />
              {dirKey === chosenKey && <KitIcon id="check" size={16} />}
            </button>
          ))}
        </ListContent>
      </div>
    </ModalDialog>
  );
}
