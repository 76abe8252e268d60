import type { ReactNode } from 'react';
import { joinClasses } from './joinClasses';
import { clampProgress, type ProgressProps } from './ProgressBar';
import './Progress.css';

interface ProgressRingProps extends ProgressProps {
  size?: number;
  /** Stands in the ring. */
  children?: ReactNode;
}

export function ProgressRing({
  value = 0,
  indeterminate = false,
  status = 'normal',
  size = 30,
  ...props
}: ProgressRingProps) {
  const part = indeterminate ? 0.3 : clampProgress(value);
  const circle = { cx: 15, cy: 15, r: 13.5, fill: 'none', strokeWidth: 2.5, pathLength: 1 };
  return (
    <span
      role="progressbar"
      className={joinClasses(
        'lu-progress-ring',
        `lu-progress--${status}`,
        indeterminate && 'lu-progress-ring--indeterminate',
        props.className,
      )}
      aria-label={props.label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={indeterminate ? undefined : Math.round(part * 100)}
    >
      <svg viewBox="0 0 30 30" width={size} height={size} aria-hidden="true">
        <circle {...circle} stroke="var(--vd-line)" />
        <circle
          {...circle}
          stroke="var(--lu-progress-colour)"
          strokeDasharray="1 1"
          strokeDashoffset={1 - part}
          transform="rotate(-90 15 15)"
        />
      </svg>
      {props.children && <span className="lu-progress-ring__content">{props.children}</span>}
    </span>
  );
}
