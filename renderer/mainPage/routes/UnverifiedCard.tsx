import { translate } from '../../foundation/i18n/i18n';
import { Button, EmptyState, LoadErrorIcon } from '../../kit';
import './AccountCard.css';

interface UnverifiedCardProps {
  busy: boolean;
  onRetry: () => void;
}

/** Keeps an account with an independent password closed until the service can be asked about it. */
export const UnverifiedCard = ({ busy, onRetry }: UnverifiedCardProps) => (
  <main className="account-page">
    <div className="account-card" role="alert">
      <EmptyState
        picture={<LoadErrorIcon />}
        title={translate('暂时无法验证账号安全状态')}
        hint={translate('验证完成前无法访问文件，请重试。')}
        action={
          <Button theme="primary" loading={busy} onClick={onRetry}>
            {translate('重新验证')}
          </Button>
        }
      />
    </div>
  </main>
);
