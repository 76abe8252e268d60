import { LoadErrorIcon } from './drawings/harbour';
import { EmptyState } from './EmptyState';
import { RetryButton } from './RetryButton';

interface LoadErrorStateProps {
  message: string;
  /** Why, or what to do. */
  hint?: string;
  onRetry: () => unknown;
  testId?: string;
}

export const LoadErrorState = ({ message, hint, onRetry, testId }: LoadErrorStateProps) => (
  <div role="alert" data-testid={testId}>
    <EmptyState
      picture={<LoadErrorIcon />}
      title={message}
      hint={hint}
      action={<RetryButton onRetry={onRetry} />}
    />
  </div>
);
