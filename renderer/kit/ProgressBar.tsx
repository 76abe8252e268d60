import { Progress } from '@base-ui/react/progress';
import { joinClasses } from './joinClasses';
import './Progress.css';

export interface ProgressProps {
  /** From 0 to 1. */
  value?: number;
  indeterminate?: boolean;
  status?: 'normal' | 'success' | 'paused' | 'error';
  label?: string;
  className?: string;
}

export const clampProgress = (value: number): number => Math.min(Math.max(value, 0), 1);

export function ProgressBar(props: ProgressProps) {
  const { value = 0, indeterminate = false, status = 'normal', label, className } = props;
  const percent = clampProgress(value) * 100;
  return (
    <Progress.Root
      className={joinClasses(
        'lu-progress',
        `lu-progress--${status}`,
        indeterminate && 'lu-progress--indeterminate',
        className,
      )}
      value={indeterminate ? null : percent}
      aria-label={label}
    >
      <div className="lu-progress__fill" style={indeterminate ? undefined : { width: `${percent}%` }} />
    </Progress.Root>
  );
}
