import type { FC } from 'react';
import type { useAsyncAction } from './network/useAsyncAction';

export type Action<Args extends unknown[], Result> = ReturnType<typeof useAsyncAction<Args, Result>>;

/** Stands in for a hook or a dialog of a feature that isn't built yet. Pages leave out what leads to it. */
const unbuilt = <Thing extends object>(thing: Thing) => Object.assign(thing, { ready: false });
export const unbuiltHook = <Tools>() => unbuilt((): Tools => ({}) as Tools);
export const unbuiltDialog = <Props>() => unbuilt<FC<Props>>(() => null);
