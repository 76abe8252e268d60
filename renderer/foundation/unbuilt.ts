import type { FC } from 'react';

/** Stands in for a dialog of a feature that isn't built yet. Pages leave out what leads to it. */
export const unbuiltDialog = <Props>() => Object.assign((() => null) as FC<Props>, { ready: false });
