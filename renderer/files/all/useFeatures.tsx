import { Fragment } from 'react';
import type { FileFeature } from './fileMenus';
import type { SelectedFiles } from './SelectedFiles';
import { useCollecting } from './useCollecting';
import { useFavorites } from './useFavorites';
import { useGroupSharing } from './useGroupSharing';
import { useSafeBoxMove } from './useSafeBoxMove';
import { useSharing } from './useSharing';

/** What other features of the client do with the selected files. */
export function useFeatures(files: SelectedFiles): Required<FileFeature> {
  const features = {
    favorites: useFavorites(files),
    sharing: useSharing(files),
    groupSharing: useGroupSharing(files),
    safeBoxMove: useSafeBoxMove(files),
    collecting: useCollecting(files),
  };
  return {
    actions: Object.assign({}, ...Object.values(features).map(({ actions }) => actions)),
    dialogs: Object.entries(features).map(([name, { dialogs }]) => <Fragment key={name}>{dialogs}</Fragment>),
  };
}
