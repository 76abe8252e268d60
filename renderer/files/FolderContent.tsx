import { translate } from '../foundation/i18n/i18n';
import { EmptyState, LoadErrorState, NoticeBar, RetryButton, Skeleton } from '../kit';
import { FolderList, type FolderListProps } from './FolderList';
import type { FolderFailure } from './walk/useFolderWalk';

interface FolderContentProps extends FolderListProps {
  failure: FolderFailure | undefined;
  onRetry: () => unknown;
}

/** The rows of the open folder, or why there are none. */
export function FolderContent({ failure, onRetry, ...list }: FolderContentProps) {
  if (list.rows.count > 0) {
    return (
      <>
        {failure && <OutdatedNotice failure={failure} onRetry={onRetry} />}
        <FolderList {...list} />
      </>
    );
  }
  return (
    <div className="files-page__notice">
      {failure ? (
        <LoadErrorState message={failure.message} hint={failure.reason} onRetry={onRetry} />
      ) : list.isIncomplete ? (
        <Skeleton />
      ) : (
        <EmptyState
          {...(list.category
            ? { title: translate('暂无内容') }
            : { title: translate('暂无文件'), hint: translate('上传或新建文件夹后会显示在这里') })}
        />
      )}
    </div>
  );
}

const OutdatedNotice = ({
  failure,
  onRetry,
}: Pick<FolderContentProps, 'onRetry'> & { failure: FolderFailure }) => (
  <div className="files-page__outdated">
    <NoticeBar
      text={translate('显示的是上次的内容。{{reason}}', { reason: failure.reason || failure.message })}
      action={<RetryButton variant="text" size="small" onRetry={onRetry} />}
    />
  </div>
);
