/** Names this kind of client in the header of commands. */
export const getClientAppId = (): number => (/macintosh|mac os/i.test(navigator.userAgent) ? 30032 : 30031);
