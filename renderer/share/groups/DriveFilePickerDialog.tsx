import { useState } from 'react';
import type { DiskItem } from '../../../common/diskItem';
import { Breadcrumb } from '../../fileList/controls/Breadcrumb';
import { FileThumb } from '../../fileList/controls/FileThumb';
import { ListContent } from '../../fileList/controls/ListContent';
import { extOfItem, fileKindOfItem } from '../../fileList/kinds/fileKinds';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Checkbox, EllipsisText, IconButton, ModalDialog } from '../../kit';
import { DriveFileList } from './DriveFileList';
import { useDriveWalk } from './useDriveWalk';
import './DriveFilePickerDialog.css';

interface DriveFilePickerDialogProps {
  title: string;
  confirmText: string;
  confirmLoading: boolean;
  mainDirKey: string;
  /** In the order in which they were picked. */
  onConfirm: (picks: DiskItem[]) => void;
  onClose: () => void;
}

/** Lets files and folders be picked all over the drive. Draw it only while it is open: each opening starts afresh. */
export function DriveFilePickerDialog(props: DriveFilePickerDialogProps) {
  const walk = useDriveWalk(props.mainDirKey);
  const { items, path, isLoading, failure } = walk;
  const [picks, setPicks] = useState<ReadonlyMap<string, DiskItem>>(new Map());
  const change = (changed: readonly DiskItem[], isPicked: boolean) => {
    const next = new Map(picks);
    for (const item of changed) {
      const place = { parentKey: path.at(-1)!.key, grandParentKey: path.at(-2)?.key ?? '' };
      if (isPicked) next.set(item.key, { ...item, ...place });
      else next.delete(item.key);
    }
    setPicks(next);
  };
  const isAll = items.length > 0 && items.every(({ key }) => picks.has(key));

  return (
    <ModalDialog
      open
      title={props.title}
      width={720}
      onClose={props.onClose}
      footer={
        <Button
          theme="primary"
          disabled={picks.size === 0}
          loading={props.confirmLoading}
          onClick={() => props.onConfirm([...picks.values()])}
        >
          {props.confirmText}
        </Button>
      }
    >
      <div className="drive-picker">
        <div className="drive-picker__folder">
          <Breadcrumb
            items={path.map(({ key, name }, index) => ({
              key,
              label: name,
              onClick: index < path.length - 1 ? () => walk.jumpTo(index) : undefined,
            }))}
          />
          <Checkbox
            label={translate('全选')}
            checked={isAll}
            disabled={items.length === 0 || isLoading}
            onChange={() => change(items, !isAll)}
          />
          <ListContent
            count={items.length}
            isLoading={isLoading}
            failure={failure}
            empty={{ title: translate('此目录为空') }}
            onRetry={walk.retry}
          >
            <DriveFileList
              items={items}
              folderKey={path.at(-1)!.key}
              picked={picks}
              onToggle={item => change([item], !picks.has(item.key))}
              onEnter={walk.enter}
            />
          </ListContent>
        </div>
        <div className="drive-picker__picks">
          <h3>{translate('已选择文件({{size}})', { size: picks.size })}</h3>
          {picks.size === 0 && <p>{translate('暂无已选文件')}</p>}
          <ul>
            {Array.from(picks.values(), item => (
              <li key={item.key}>
                <FileThumb
                  src={item.thumbUrl}
                  fallbackType={fileKindOfItem(item)}
                  fallbackExt={extOfItem(item)}
                  size={24}
                />
                <EllipsisText text={item.name} />
                <IconButton
                  size="small"
                  icon="close"
                  label={translate('取消选择')}
                  onClick={() => change([item], false)}
                />
              </li>
            ))}
          </ul>
        </div>
      </div>
    </ModalDialog>
  );
}
