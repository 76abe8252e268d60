import { configureStore, type Middleware, type Reducer } from '@reduxjs/toolkit';
import { setAutoFreeze } from 'immer';
import type { AppState, AppStore } from './appState';

// Freezing, and the checks below, walk through every listing at every action.
setAutoFreeze(false);

/** Where a page's files bring along a slice that has no reducer here, the type check fails. */
export const createPageStore = (
  reducers: { [Name in keyof AppState]: Reducer<AppState[Name]> },
  ...middleware: Middleware<object, AppState>[]
): AppStore =>
  configureStore({
    reducer: reducers,
    middleware: getDefaults =>
      getDefaults({ thunk: false, immutableCheck: false, serializableCheck: false }).concat(middleware),
    // The store holds the token of the safe box.
    devTools: import.meta.env?.DEV ?? false,
  });
