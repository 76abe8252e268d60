import { translate } from '../foundation/i18n/i18n';
import { Button } from './Button';
import { LoadErrorIcon } from './drawings/harbour';
import { EmptyState } from './EmptyState';

interface LoadErrorStateProps {
  message: string;
  /** Why, or what to do. */
  hint?: string;
  onRetry: () => void;
  testId?: string;
}

export const LoadErrorState = ({ message, hint, onRetry, testId }: LoadErrorStateProps) => (
  <div role="alert" data-testid={testId}>
    <EmptyState
      picture={<LoadErrorIcon />}
      title={message}
      hint={hint}
      action={<Button onClick={onRetry}>{translate('重试')}</Button>}
    />
  </div>
);
