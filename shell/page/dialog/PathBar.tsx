import { ChevronRight } from 'lucide-react';
import { Fragment } from 'react';

interface PathBarProps {
  path: string;
  show(path: string): void;
}

/** The folders that lead to the shown one. When they don't fit, the first give way. */
export function PathBar({ path, show }: PathBarProps) {
  const names = path.split('/').filter(Boolean);
  return (
    <nav className="path">
      {names.map((name, index) => {
        const target = `/${names.slice(0, index + 1).join('/')}`;
        return (
          <Fragment key={target}>
            {index > 0 && <ChevronRight className="path__arrow" size={14} aria-hidden />}
            <button
              type="button"
              className="path__part"
              aria-current={target === path || undefined}
              onClick={() => show(target)}
            >
              {name}
            </button>
          </Fragment>
        );
      })}
    </nav>
  );
}
