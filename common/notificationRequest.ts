/** What a page wants to show on the desktop. */
export interface NotificationRequest {
  /** Comes back with a click on the notification. */
  tag?: string;
  title: string;
  body?: string;
  /** Address of a picture. */
  icon?: string;
  fileName?: string;
  /** The name is a folder's. */
  isFolder?: boolean;
  actionLabel?: string;
  /** How many items it stands for. */
  count?: number;
  /** A local picture, for want of an icon. */
  thumbPath?: string;
}
