const spacing = 300;

/** Holds impatient refreshes back. */
class RefreshGate {
  private last = Number.NEGATIVE_INFINITY;

  allow(now: number): boolean {
    if (now - this.last < spacing) return false;
    this.last = now;
    return true;
  }
}

/** One for the page: its keys and the tab strip's button ask the same gate. */
const gate = new RefreshGate();

export const allowRefreshNow = (now = performance.now()): boolean => gate.allow(now);

type Keys = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>;

/** F5 alone, or R with Ctrl or Cmd. */
export function isRefreshKey({ key, ctrlKey, metaKey, shiftKey, altKey }: Keys): boolean {
  if (shiftKey || altKey) return false;
  const withCommand = ctrlKey || metaKey;
  return withCommand ? key.toLowerCase() === 'r' : key === 'F5';
}
