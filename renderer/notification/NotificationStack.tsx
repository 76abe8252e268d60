import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { channels } from '../../bridge/channels';
import type { NotificationCard as Card, NotificationWindowAction } from '../../common/notification';
import { addCard, measureCards } from './cardList';
import { NotificationCard } from './NotificationCard';
import './notification.css';

const tellHost = (action: NotificationWindowAction) =>
  vdBridge.ipc.send(channels.notification.action, action);

export function NotificationStack() {
  const [cards, setCards] = useState<Card[]>([]);
  const stack = useRef<HTMLUListElement>(null);

  useEffect(
    () => vdBridge.ipc.on(channels.notification.render, card => setCards(shown => addCard(shown, card))),
    [],
  );

  // The host cuts the window to the cards, so it has to know where they are after every change.
  useLayoutEffect(() => {
    const height = cards.length ? document.getElementById('root')!.scrollHeight : 0;
    const rects = measureCards(stack.current!.querySelectorAll<HTMLElement>('.notification-card'));
    tellHost({ type: 'resize', height, count: cards.length, rects });
  }, [cards]);

  const remove = (id: string) => {
    setCards(shown => shown.filter(card => card.id !== id));
    tellHost({ type: 'close', id });
  };

  return (
    <ul className="notification-stack" ref={stack}>
      {cards.map(card => (
        <NotificationCard
          key={card.id}
          card={card}
          onClick={() => tellHost({ type: 'click', id: card.id })}
          onGone={() => remove(card.id)}
        />
      ))}
    </ul>
  );
}
