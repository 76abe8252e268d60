import type { PayloadAction } from '@reduxjs/toolkit';
import { isDraft, original } from '@reduxjs/toolkit';

/**
 * A list as it was before the action. Searching it through the draft of a reducer would wrap every single element,
 * which takes a hundred times as long.
 */
export const plain = <T>(list: T[]): readonly T[] =>
  isDraft(list) ? (original<unknown[]>(list) as T[]) : list;

/** Sets several fields at once, of a record that may be missing. */
export function patch<T extends object>(target: T | undefined, changes: Partial<T>): void {
  if (target) Object.assign(target, changes);
}

/** The list without the elements that have one of these keys. */
export function without<T>(list: T[], keys: readonly unknown[], keyOf: (item: T) => unknown): T[] {
  const gone = new Set(keys);
  return plain(list).filter(item => !gone.has(keyOf(item)));
}

/** The list with the items behind it that it doesn't hold yet. Items without a key are always new. */
export function withNew<T>(list: T[], items: readonly T[], keyOf: (item: T) => unknown): T[] {
  const held = new Set(plain(list).map(keyOf));
  return [...plain(list), ...items.filter(item => !keyOf(item) || !held.has(keyOf(item)))];
}

export interface LoadingState {
  loading: boolean;
  error: string | undefined;
}

/** How a list begins to load and how that fails, the same for many slices. */
export const loadingSteps = {
  listStarted(state: LoadingState) {
    state.loading = true;
    state.error = undefined;
  },
  listRejected(state: LoadingState, { payload }: PayloadAction<{ error: string }>) {
    state.loading = false;
    state.error = payload.error;
  },
};
