const longestMs = 5000;

/**
 * The beginning of a body, or what of it has come when the connection breaks. The rest is given up: it would cost the
 * page memory, and keep the connection.
 */
export async function readText(
  body: ReadableStream<Uint8Array> | null | undefined,
  most: number,
  heard: (piece: string, size: number) => void = () => {},
): Promise<string> {
  const reader = body?.getReader();
  if (!reader) return '';
  const decoder = new TextDecoder();
  let text = '';
  const stop = () => void reader.cancel().catch(() => {});
  const limit = setTimeout(stop, longestMs);
  try {
    for (let size = 0; size < most; ) {
      const { done, value } = await reader.read();
      if (done) return text;
      size += value.length;
      const piece = decoder.decode(value, { stream: true });
      heard(piece, value.length);
      text += piece;
    }
    stop();
  } catch {
    // The page has given it up, or the connection is gone.
  } finally {
    clearTimeout(limit);
  }
  return text;
}
