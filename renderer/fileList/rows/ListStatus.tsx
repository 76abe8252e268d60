import { useEffect, useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { isLetGo, type Selected } from './useRowSelection';

interface ListStatusProps {
  count: number;
  /** More rows are on their way. */
  isIncomplete?: boolean;
  selected: Selected;
}

/** What can be seen of a list and is not to be heard elsewhere: how long it has become, and that nothing is selected now. */
export function ListStatus({ count, isIncomplete = false, selected }: ListStatusProps) {
  /** So many there were when it opened. */
  const first = useRef(0);
  const [total, setTotal] = useState(0);
  useEffect(() => {
    if (isIncomplete) {
      first.current ||= count;
      return;
    }
    if (first.current && first.current < count) setTotal(count);
    first.current = 0;
  }, [count, isIncomplete]);
  return (
    <>
      <span className="vd-unseen" role="status">
        {total > 0 && translate('共 {{totalCount}} 项', { totalCount: total })}
      </span>
      <span className="vd-unseen" role="status">
        {isLetGo(selected) && translate('已取消选择')}
      </span>
    </>
  );
}
