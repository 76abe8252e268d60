import { useState } from 'react';
import type { DiskItem } from '../../../common/diskItem';
import { Breadcrumb } from '../../fileList/controls/Breadcrumb';
import { ListContent } from '../../fileList/controls/ListContent';
import { translate } from '../../foundation/i18n/i18n';
import { Button, Checkbox, ModalDialog } from '../../kit';
import { DriveFileList } from './DriveFileList';
import { DrivePicks } from './DrivePicks';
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
  const pickedHere = items.filter(({ key }) => picks.has(key)).length;
  const isAll = items.length > 0 && pickedHere === items.length;
  const hasMore = isLoading || failure !== undefined;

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
            checked={isAll && !hasMore}
            mixed={pickedHere > 0 && (!isAll || hasMore)}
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
        <DrivePicks picks={[...picks.values()]} onDrop={item => change([item], false)} />
      </div>
    </ModalDialog>
  );
}
