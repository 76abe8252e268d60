const randomHex = (bytes: number): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(bytes)), byte => byte.toString(16).padStart(2, '0')).join(
    '',
  );

export const generateTraceId = (): string => randomHex(16);

const half = () =>
  Math.floor(Math.random() * 2 ** 32)
    .toString(16)
    .padStart(8, '0');
/** Each record has one. The browser's better chance takes ten times as long. */
export const generateSpanId = (): string => half() + half();
