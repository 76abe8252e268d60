const randomHex = (bytes: number): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(bytes)), byte => byte.toString(16).padStart(2, '0')).join(
    '',
  );

export const generateTraceId = (): string => randomHex(16);
export const generateSpanId = (): string => randomHex(8);
