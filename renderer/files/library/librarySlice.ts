import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import type { LibraryFile } from '../../fileList/kinds/LibraryFile';
import { patch, plain, withNew, without } from '../../foundation/store/reducerTools';

export type LibraryCursor = { kind: 'offset'; value: number } | { kind: 'serverVersion'; value: string };

interface LibraryPage {
  items: LibraryFile[];
  cursor: LibraryCursor;
  finished: boolean;
}

export interface LibraryView extends LibraryPage {
  loading: boolean;
  error: string | undefined;
  initialized: boolean;
}

/** The category views, such as documents and photos, by their keys. */
export interface LibraryState {
  views: Record<string, LibraryView>;
}

type OfView<Payload = object> = PayloadAction<{ viewKey: string } & Payload>;

const initialState: LibraryState = { views: {} };

const freshView = (viewKey: string): LibraryView => ({
  items: [],
  cursor: viewKey === 'photo' ? { kind: 'offset', value: 0 } : { kind: 'serverVersion', value: '' },
  finished: false,
  loading: false,
  error: undefined,
  initialized: false,
});

const viewOf = (state: LibraryState, viewKey: string): LibraryView =>
  (state.views[viewKey] ??= freshView(viewKey));

const firstOfEach = (items: LibraryFile[]) => {
  const seen = new Set<string>();
  return items.filter(({ fileId }) => !seen.has(fileId) && seen.add(fileId));
};

declare module '../../foundation/store/appState' {
  interface AppState {
    library: LibraryState;
  }
}

const slice = createSlice({
  name: 'library',
  initialState,
  reducers: {
    reset: () => initialState,
    listStarted(state, { payload }: OfView) {
      patch(viewOf(state, payload.viewKey), { loading: true, error: undefined });
    },
    listFulfilledFirst(state, { payload }: OfView<LibraryPage>) {
      const { viewKey, items, cursor, finished } = payload;
      state.views[viewKey] = {
        ...freshView(viewKey),
        items: firstOfEach(items),
        cursor,
        finished,
        initialized: true,
      };
    },
    listFulfilledMore(state, { payload }: OfView<LibraryPage>) {
      const { viewKey, items, cursor, finished } = payload;
      const view = state.views[viewKey] ?? { ...freshView(viewKey), initialized: true };
      state.views[viewKey] = {
        ...view,
        items: withNew(view.items, items, item => item.fileId),
        cursor,
        finished,
        loading: false,
        error: undefined,
      };
    },
    listRejected(state, { payload }: OfView<{ error: string }>) {
      patch(viewOf(state, payload.viewKey), { loading: false, error: payload.error });
    },
    viewReset(state, { payload }: OfView) {
      state.views[payload.viewKey] = freshView(payload.viewKey);
    },
    patchItem(state, { payload }: OfView<{ fileId: string; patch: Partial<LibraryFile> }>) {
      const items = state.views[payload.viewKey]?.items ?? [];
      const at = plain(items).findIndex(item => item.fileId === payload.fileId);
      if (at >= 0) patch(items[at]!, payload.patch);
    },
    itemsRemoved(state, { payload }: OfView<{ fileIds: string[] }>) {
      const view = state.views[payload.viewKey];
      if (view) view.items = without(view.items, payload.fileIds, item => item.fileId);
    },
  },
});

export const libraryActions = slice.actions;
export const libraryReducer = slice.reducer;
