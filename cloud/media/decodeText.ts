import { detectAll } from 'jschardet';

/** So much of a long text tells what it is written in. */
const sample = 64 * 1024;

/** A text or a name in whatever encoding its program used: for decades these were old Chinese ones. */
export function decodeText(bytes: Uint8Array): string {
  // With `stream`, a last character that was cut in two is no fault.
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes, { stream: true });
  } catch {
    return new TextDecoder(encodingOf(bytes)).decode(bytes, { stream: true });
  }
}

function encodingOf(bytes: Uint8Array): string {
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return 'utf-16be';
  const guesses = detectAll(Buffer.from(bytes.subarray(0, sample))).map(({ encoding }) => encoding);
  return guesses.find(encoding => encoding && isKnown(encoding)) ?? 'utf-8';
}

/** The detector knows some names and encodings that the decoder doesn't. */
function isKnown(encoding: string): boolean {
  try {
    return Boolean(new TextDecoder(encoding));
  } catch {
    return false;
  }
}
