import { translate } from '../foundation/i18n/i18n';
import { Button } from './Button';
import { LoadErrorIcon } from './drawings/harbour';
import { EmptyState } from './EmptyState';

interface LoadErrorStateProps {
  message: string;
  onRetry: () => void;
  testId?: string;
}

export const LoadErrorState = ({ message, onRetry, testId }: LoadErrorStateProps) => (
  <div role="alert" data-testid={testId}>
    <EmptyState
      picture={<LoadErrorIcon />}
      title={message}
      action={<Button onClick={onRetry}>{translate('重试')}</Button>}
    />
  </div>
);
