import { type RefObject, useEffect, useEffectEvent } from 'react';
import type { RowIds } from './useRowSelection';

const wanted = 'rowwanted';

/** The list that has the focus gives it to the row of another of its files. */
export const askForRow = (fileKey: string): void =>
  void document.activeElement?.dispatchEvent(new CustomEvent(wanted, { detail: fileKey, bubbles: true }));

export function useWantedRow(
  list: RefObject<HTMLElement | null>,
  { count, idAt }: RowIds,
  onWanted: (index: number) => void,
): void {
  const hear = useEffectEvent((event: Event) => {
    const { detail: key, target } = event as CustomEvent<string>;
    if (!list.current?.contains(target as Node)) return;
    for (let index = 0; index < count; index += 1) {
      // Some ids also tell the folder, or what was done to the file.
      if (idAt(index).split(':').includes(key)) return onWanted(index);
    }
  });
  useEffect(() => {
    const listen = (event: Event) => hear(event);
    document.addEventListener(wanted, listen);
    return () => document.removeEventListener(wanted, listen);
  }, []);
}
