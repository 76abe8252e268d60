import { useEffect, useEffectEvent } from 'react';
import { translate } from '../foundation/i18n/i18n';
import { Button, Loading, ModalDialog } from '../kit';
import { DirPickerTree } from './DirPickerTree';
import { NewFolderRow } from './NewFolderRow';
import { type PickerFolder, treeRows } from './treeRows';
import { type FolderSource, useFolderTree } from './useFolderTree';
import './FolderPicker.css';

export interface DirPickerChoice {
  pdirKey: string;
  /** The folder that holds it; empty for the root. */
  ppdirKey: string;
  name: string;
}

export interface PickerProps {
  title?: string;
  confirmText?: string;
  /** Can't be chosen, nor can anything below them. */
  disabledKeys?: readonly string[];
  /** Can't be chosen, but what is below them can. */
  selfDisabledKeys?: readonly string[];
  onConfirm: (choice: DirPickerChoice) => void;
  onCancel: () => void;
}

interface FolderPickerProps extends PickerProps {
  root: PickerFolder;
  source: FolderSource;
}

/** Lets one of the source's folders be chosen. Draw it only while it is open: each opening starts at the root. */
export function FolderPicker({ root, source, onConfirm, onCancel, ...props }: FolderPickerProps) {
  const { disabledKeys = [], selfDisabledKeys = [] } = props;
  const picker = useFolderTree(root, source);
  const { selected, newFolder, loading, closeNewFolder } = picker;
  useEscape(newFolder !== undefined, closeNewFolder);

  return (
    <ModalDialog
      open
      title={props.title ?? translate('上传到')}
      width={480}
      closeOnEsc
      closeOnBackdrop
      onClose={onCancel}
      footer={
        <>
          <Button
            className="dir-picker__new-button"
            variant="text"
            icon="folder-add"
            onClick={picker.startNewFolder}
          >
            {translate('新建文件夹')}
          </Button>
          <Button variant="outline" onClick={onCancel}>
            {translate('取消')}
          </Button>
          <Button
            theme="primary"
            disabled={disabledKeys.includes(selected.key) || selfDisabledKeys.includes(selected.key)}
            onClick={() =>
              onConfirm({ pdirKey: selected.key, ppdirKey: selected.parentKey, name: selected.name })
            }
          >
            {props.confirmText ?? translate('开始上传')}
          </Button>
        </>
      }
    >
      {loading.has(root.key) ? (
        <div className="dir-picker__loading">
          <Loading text={translate('加载中…')} />
        </div>
      ) : (
        <DirPickerTree
          rows={treeRows({ ...picker.tree, disabledKeys, selfDisabledKeys })}
          selectedKey={selected.key}
          loading={loading}
          onToggle={picker.toggle}
          onSelect={picker.select}
          newFolderRow={
            newFolder && (
              <NewFolderRow
                name={newFolder.name}
                error={newFolder.error}
                disabled={newFolder.isCreating}
                onChange={picker.nameNewFolder}
                onConfirm={picker.confirmNewFolder}
                onCancel={closeNewFolder}
              />
            )
          }
        />
      )}
    </ModalDialog>
  );
}

/** Takes the key before the dialog does, wherever the focus is. */
function useEscape(isWanted: boolean, action: () => void): void {
  const press = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.isComposing) return;
    event.stopPropagation();
    action();
  });
  useEffect(() => {
    if (!isWanted) return;
    const listen = (event: KeyboardEvent) => press(event);
    window.addEventListener('keydown', listen, { capture: true });
    return () => window.removeEventListener('keydown', listen, { capture: true });
  }, [isWanted]);
}
