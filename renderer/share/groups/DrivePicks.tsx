import { useRef } from 'react';
import type { DiskItem } from '../../../common/diskItem';
import { FileThumb } from '../../fileList/controls/FileThumb';
import { extOfItem, fileKindOfItem } from '../../fileList/kinds/fileKinds';
import { useVirtualWindow } from '../../fileList/useVirtualWindow';
import { translate } from '../../foundation/i18n/i18n';
import { EllipsisText, IconButton } from '../../kit';

const rowHeight = 36;

interface DrivePicksProps {
  picks: readonly DiskItem[];
  onDrop: (item: DiskItem) => void;
}

/** What has been picked so far, in all folders. */
export function DrivePicks({ picks, onDrop }: DrivePicksProps) {
  const list = useRef<HTMLUListElement>(null);
  const shown = useVirtualWindow(list, { count: picks.length, columns: 1, rowHeight });
  return (
    <div className="drive-picker__picks">
      <h3>{translate('已选择文件({{size}})', { size: picks.length })}</h3>
      {picks.length === 0 && <p>{translate('暂无已选文件')}</p>}
      <ul ref={list}>
        <li style={{ height: shown.topSpacer }} />
        {picks.slice(shown.startIndex, shown.endIndex).map(item => (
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
              onClick={() => onDrop(item)}
            />
          </li>
        ))}
        <li style={{ height: shown.bottomSpacer }} />
      </ul>
    </div>
  );
}
