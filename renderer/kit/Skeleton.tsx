import { translate } from '../foundation/i18n/i18n';
import './Skeleton.css';

/** Grey bars in the shape of a list that is loaded for the first time. */
export const Skeleton = ({ rows = 8 }: { rows?: number }) => (
  <div role="status" aria-busy="true" aria-label={translate('加载中…')}>
    {Array.from({ length: rows }, (_, row) => (
      <div key={row} className="lu-skeleton__row">
        <div className="lu-skeleton__picture" />
        <div className="lu-skeleton__name" />
        <div className="lu-skeleton__more" />
      </div>
    ))}
  </div>
);
