import { useEffect, useRef, useState } from 'react';
import { giveUpAfter } from '../../common/limit';
import type { NotificationCard as Card } from '../../common/notification';
import { withoutTurns } from '../../common/withoutTurns';
import { FileTypeIcon } from '../fileList/controls/FileTypeIcon';
import { translate } from '../foundation/i18n/i18n';
import { Mark } from '../kit/drawings/marks';
import { KitIcon } from '../kit/icons/KitIcon';
import { iconOf } from './iconOf';

const leavingMs = 200;

interface NotificationCardProps {
  card: Card;
  onClick(): void;
  /** The card has slid out. */
  onGone(): void;
}

export function NotificationCard({ card, onClick, onGone }: NotificationCardProps) {
  const { actionLabel, duration } = card;
  const title = withoutTurns(card.title);
  const body = withoutTurns(card.body ?? '');
  const [leaving, setLeaving] = useState(false);
  const gone = useRef(onGone);
  gone.current = onGone;

  useEffect(() => {
    if (duration <= 0) return;
    // A click that waits while the machine stands still finds the card.
    return giveUpAfter(duration, () => setLeaving(true));
  }, [duration]);

  useEffect(() => {
    if (!leaving) return;
    const timer = setTimeout(() => gone.current(), leavingMs);
    return () => clearTimeout(timer);
  }, [leaving]);

  const open = () => {
    onClick();
    setLeaving(true);
  };

  return (
    <li className="notification-card" data-leaving={leaving || undefined}>
      <div className="notification-brand">
        <Mark size={16} />
        <span>Harbel</span>
        <button type="button" aria-label={translate('关闭')} onClick={() => setLeaving(true)}>
          <KitIcon id="close" size={16} />
        </button>
      </div>
      <button type="button" className="notification-main" title={title} onClick={open}>
        <span className="notification-icon">
          <CardIcon card={card} />
        </span>
        <span className="notification-text">
          <strong>{title}</strong>
          {body && <span>{body}</span>}
        </span>
      </button>
      {actionLabel && (
        <button type="button" className="notification-action" onClick={open}>
          {actionLabel}
        </button>
      )}
    </li>
  );
}

function CardIcon({ card }: { card: Card }) {
  const [isDamaged, setDamaged] = useState(false);
  const { picture, fileKind } = iconOf(isDamaged ? { ...card, icon: undefined } : card);
  if (picture) return <img src={picture} alt="" onError={() => setDamaged(true)} />;
  return fileKind ? <FileTypeIcon {...fileKind} size={36} /> : <Mark size={28} />;
}
