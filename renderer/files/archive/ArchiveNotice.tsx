import { translate } from '../../foundation/i18n/i18n';
import { Button, EmptyState, LoadErrorIcon, Loading } from '../../kit';

interface ArchiveNoticeProps {
  loading: boolean;
  error?: string;
  onLeave: () => void;
}

/** Why there are no rows. */
export const ArchiveNotice = ({ loading, error, onLeave }: ArchiveNoticeProps) => (
  <div className="archive-page__notice" role={error === undefined ? 'status' : 'alert'}>
    {loading ? (
      <Loading text={translate('正在解析压缩包…')} />
    ) : error === undefined ? (
      <EmptyState title={translate('压缩包内暂无文件')} />
    ) : (
      <EmptyState
        picture={<LoadErrorIcon />}
        title={error}
        action={<Button onClick={onLeave}>{translate('返回')}</Button>}
      />
    )}
  </div>
);
