import { useRef, useState } from 'react';
import { type FileActions, newMenuOf } from '../fileList/fileMenus';
import { translate } from '../foundation/i18n/i18n';
import type { OnlineDocumentKind } from '../foundation/page/navigationBus';
import { Button, Menu, type MenuItem } from '../kit';

interface NewMenuProps {
  onFolder: () => void;
  /** Without it there are only folders to make. */
  onDocument?: (kind: OnlineDocumentKind) => void;
  /** Of the page. */
  actions?: FileActions;
}

/** The button "新建" with its menu. */
export function NewMenu({ onFolder, onDocument, actions = {} }: NewMenuProps) {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const items: MenuItem[] = [
    { key: 'folder', label: translate('文件夹'), icon: 'folder', onClick: onFolder },
  ];
  if (onDocument) {
    items.push(
      { key: 'line', type: 'separator' },
      { key: 'tdoc', label: translate('在线文档'), icon: 'file-text', onClick: () => onDocument('tdoc') },
      { key: 'txls', label: translate('在线表格'), icon: 'table', onClick: () => onDocument('txls') },
    );
  }
  const more = newMenuOf(actions);
  if (more.length) items.push({ key: 'second line', type: 'separator' }, ...more);
  return (
    <>
      <Button ref={button} icon="add" menuOpen={open} onClick={() => setOpen(!open)}>
        {translate('新建')}
      </Button>
      <Menu open={open} anchor={button} items={items} onClose={() => setOpen(false)} />
    </>
  );
}
