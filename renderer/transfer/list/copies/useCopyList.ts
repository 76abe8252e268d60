import { useCallback, useEffect, useRef, useState } from 'react';
import type { RetainedEditCopy } from '../../../../common/nativeOpen';
import type { NativeEditCopies } from '../../nativeEditCopies';

type Listing = { state: 'loading' } | { state: 'failed' } | { state: 'ready'; copies: RetainedEditCopy[] };

/** The local copies of edits for a dialog: an answer that comes after it was closed or asked anew changes nothing. */
export function useCopyList(
  copies: Pick<NativeEditCopies, 'list' | 'reveal'>,
  getSessionGeneration: () => number,
) {
  const [listing, setListing] = useState<Listing>({ state: 'loading' });
  const [isRevealing, setRevealing] = useState(false);
  const [unavailableId, setUnavailableId] = useState<string>();
  const turn = useRef(0);

  const isStillWanted = useCallback(() => {
    const mine = turn.current;
    const session = getSessionGeneration();
    return () => mine === turn.current && session === getSessionGeneration();
  }, [getSessionGeneration]);

  const load = useCallback(async () => {
    turn.current += 1;
    const isWanted = isStillWanted();
    setListing({ state: 'loading' });
    setRevealing(false);
    setUnavailableId(undefined);
    const next = await copies.list().then(
      (found): Listing => ({ state: 'ready', copies: found }),
      (): Listing => ({ state: 'failed' }),
    );
    if (isWanted()) setListing(next);
  }, [copies, isStillWanted]);

  useEffect(() => {
    void load();
    return () => {
      turn.current += 1;
    };
  }, [load]);

  const reveal = async (id: string) => {
    const isWanted = isStillWanted();
    setRevealing(true);
    setUnavailableId(undefined);
    const isShown = await copies.reveal(id).catch(() => false);
    if (!isWanted()) return;
    setRevealing(false);
    if (!isShown) setUnavailableId(id);
  };
  return { listing, isRevealing, unavailableId, load, reveal };
}
