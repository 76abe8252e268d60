import type { NotificationRequest } from './notificationRequest';

export interface PopupNotification extends Omit<NotificationRequest, 'tag'> {
  id: string;
  /** In milliseconds; 0 or less keeps the card. */
  duration?: number;
}

/** A card as the pop-up's page draws it. */
export interface NotificationCard extends Omit<PopupNotification, 'thumbPath'> {
  duration: number;
}

export interface CardRectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** What the pop-up's page tells the host. */
export type NotificationWindowAction =
  | { type: 'resize'; height: number; count: number; rects: CardRectangle[] }
  | { type: 'click'; id: string }
  | { type: 'close'; id: string };

export interface NotificationEvent {
  type: 'click';
  tag: string;
}
