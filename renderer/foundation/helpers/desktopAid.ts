/** The membership page knows the desktop clients by these names, and the place from which somebody came. */
export const buildDesktopAid = (position: string): string =>
  (/macintosh|mac os/i.test(navigator.userAgent) ? '30032_mac_desk_' : '30031_wd_desk_') + position;
