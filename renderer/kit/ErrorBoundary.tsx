import { Component, type ReactNode } from 'react';
import { translate } from '../foundation/i18n/i18n';
import { createLogger } from '../foundation/log';
import { LoadErrorState } from './LoadErrorState';
import { RetryButton } from './RetryButton';

const log = createLogger('ErrorBoundary');

interface ErrorBoundaryProps {
  children: ReactNode;
  /** Leaves no room for more than a button. */
  small?: boolean;
}

/** Keeps a failure while drawing to the room in which it happens: what stands around it lives on. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { hasFailed: boolean }> {
  static getDerivedStateFromError = () => ({ hasFailed: true });

  override state = { hasFailed: false };

  override componentDidCatch(error: unknown): void {
    log.error('[ErrorBoundary] 页面渲染失败:', error);
  }

  override render(): ReactNode {
    if (!this.state.hasFailed) return this.props.children;
    const retry = () => this.setState({ hasFailed: false });
    return this.props.small ? (
      <RetryButton size="small" variant="text" onRetry={retry} />
    ) : (
      <LoadErrorState message={translate('页面显示失败')} onRetry={retry} />
    );
  }
}
