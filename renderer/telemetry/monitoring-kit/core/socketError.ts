const line = `\n${' '.repeat(14)}`;

/** Of a connection that fails, or a message that is lost. */
export const socketError = (about: { connectUrl: string; readyState: number; msg: string }): string =>
  [
    'WEBSOCKET_ERROR: ',
    `connect: ${about.connectUrl}`,
    `readyState: ${about.readyState}`,
    `msg: ${about.msg}`,
  ].join(line);
