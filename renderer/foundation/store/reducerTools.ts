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

export interface ListPage<Item> {
  items: Item[];
  nextOffset: number;
  finished: boolean;
}

/** A list that is loaded page by page. */
export interface PagedList<Item> extends ListPage<Item>, LoadingState {
  initialized: boolean;
}

export const emptyList: PagedList<never> = {
  items: [],
  nextOffset: 0,
  finished: false,
  loading: false,
  error: undefined,
  initialized: false,
};

/** How such a list loads, from its beginning and from where it ends. */
export const pagingSteps = <Item>(keyOf: (item: Item) => unknown) => ({
  ...loadingSteps,
  listFulfilledFirst: (
    _state: PagedList<Item>,
    { payload }: PayloadAction<ListPage<Item>>,
  ): PagedList<Item> => ({ ...emptyList, ...payload, initialized: true }),
  listFulfilledMore(state: PagedList<Item>, { payload }: PayloadAction<ListPage<Item>>) {
    state.items = withNew(state.items, payload.items, keyOf);
    state.nextOffset = payload.nextOffset;
    state.finished = payload.finished;
    state.loading = false;
    state.error = undefined;
  },
});
