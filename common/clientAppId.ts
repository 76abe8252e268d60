/** Names this kind of client in the header of commands. */
export const clientAppId = (isMac: boolean): number => (isMac ? 30032 : 30031);
