import type { CardRectangle, NotificationCard } from '../../common/notification';

const mostCards = 5;

/** The newest card stands last; a card that comes again moves there. */
export const addCard = (cards: readonly NotificationCard[], card: NotificationCard): NotificationCard[] =>
  [...cards.filter(({ id }) => id !== card.id), card].slice(-mostCards);

/** Where the cards lie in the page, whatever they slide through at the moment. */
export function measureCards(cards: Iterable<HTMLElement>): CardRectangle[] {
  return [...cards]
    .map(card => ({ ...placeOf(card), width: card.offsetWidth, height: card.offsetHeight }))
    .filter(({ width, height }) => width > 0 && height > 0);
}

function placeOf(element: HTMLElement): { x: number; y: number } {
  let [x, y] = [0, 0];
  for (let at: Element | null = element; at instanceof HTMLElement; at = at.offsetParent) {
    x += at.offsetLeft;
    y += at.offsetTop;
  }
  return { x, y };
}
