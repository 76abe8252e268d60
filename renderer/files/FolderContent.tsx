import { translate } from '../foundation/i18n/i18n';
import { EmptyState, LoadErrorState, Skeleton } from '../kit';
import { FolderList, type FolderListProps } from './FolderList';
import type { FolderFailure } from './walk/useFolderWalk';

interface FolderContentProps extends FolderListProps {
  failure: FolderFailure | undefined;
  onRetry: () => void;
}

/** The rows of the open folder, or why there are none. */
export function FolderContent({ failure, onRetry, ...list }: FolderContentProps) {
  if (list.rows.count > 0 || list.newFolder.row) return <FolderList {...list} />;
  return (
    <div className="files-page__notice">
      {failure ? (
        <LoadErrorState message={failure.message} hint={failure.reason} onRetry={onRetry} />
      ) : list.isIncomplete ? (
        <Skeleton />
      ) : (
        <EmptyState title={translate('暂无文件')} hint={translate('上传或新建文件夹后会显示在这里')} />
      )}
    </div>
  );
}
