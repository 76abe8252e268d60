import { useEffect, useRef, useState } from 'react';
import { ListBars } from '../../fileList/controls/ListBars';
import { ListContent } from '../../fileList/controls/ListContent';
import { translate } from '../../foundation/i18n/i18n';
import { Avatar, Button, EllipsisText, KitIcon, ModalDialog } from '../../kit';
import { fromFirstOpening } from '../../kit/fromFirstOpening';
import { attempt } from '../../kit/message/attempt';
import type { ShareDirGroup } from '../records';
import { NewGroupDialog } from './NewGroupDialog';
import { useGroupList } from './useGroupList';
import { useShareDir } from './useShareDir';
import './SelectShareDirDialog.css';

interface SelectShareDirDialogProps {
  open: boolean;
  onConfirm: (group: ShareDirGroup) => void;
  confirmLoading: boolean;
  onClose: () => void;
}

/** Lets a share group be chosen, or made. The choice is still there when the dialog opens again. */
export const SelectShareDirDialog = fromFirstOpening(function SelectShareDirDialog({
  open,
  onConfirm,
  confirmLoading,
  onClose,
}: SelectShareDirDialogProps) {
  const { items, initialized, loading, error } = useGroupList(open);
  const { loadShareDirs, createShareDir } = useShareDir();
  const [chosenKey, setChosenKey] = useState('');
  const [isCreating, setCreating] = useState(false);
  const chosen = items.find(({ dirKey }) => dirKey === chosenKey);
  /** Where a choice begins. */
  const first = useRef<HTMLButtonElement>(null);
  const isAny = items.length > 0;
  // The groups may come after the dialog.
  useEffect(() => {
    if (isAny) first.current?.focus();
  }, [isAny]);
  const create = async (name: string) => {
    const isMade = await attempt(() => createShareDir.runOrThrow(name), translate('创建共享组失败'));
    // Whoever has just made a group doesn't mean the one before.
    if (isMade) setChosenKey('');
    return isMade;
  };

  return (
    <ModalDialog
      open={open}
      title={translate('选择共享组')}
      width={420}
      initialFocus={chosen ? undefined : first}
      onClose={onClose}
      footer={
        <>
          <Button
            ref={isAny ? undefined : first}
            className="group-choice__new"
            variant="text"
            icon="add"
            onClick={() => setCreating(true)}
          >
            {translate('创建共享组')}
          </Button>
          <Button variant="outline" onClick={onClose}>
            {translate('取消')}
          </Button>
          <Button
            theme="primary"
            disabled={!chosen}
            loading={confirmLoading}
            onClick={() => onConfirm(chosen!)}
          >
            {translate('确定')}
          </Button>
        </>
      }
    >
      <div className="group-choice">
        <ListContent
          count={items.length}
          isLoading={loading || !initialized}
          failure={
            error === undefined ? undefined : { message: translate('共享组列表请求失败'), reason: error }
          }
          empty={{ title: translate('暂无共享组') }}
          onRetry={loadShareDirs.run}
        >
          {items.map(({ dirKey, dirName, createUserLogo }, place) => (
            <button
              key={dirKey}
              ref={place ? undefined : first}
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
          <ListBars />
        </ListContent>
      </div>
      {isCreating && (
        <NewGroupDialog
          title={translate('创建共享组')}
          confirmText={translate('完成')}
          onCreate={create}
          onClose={() => setCreating(false)}
        />
      )}
    </ModalDialog>
  );
});
