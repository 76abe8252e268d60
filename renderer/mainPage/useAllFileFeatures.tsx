import { Fragment } from 'react';
import type { SelectedFiles } from '../drive/SelectedFiles';
import { useFavorites } from '../favorites/useFavorites';
import type { FileFeature } from '../fileList/fileMenus';
import { useSafeBoxMove } from '../safebox/useSafeBoxMove';
import { useCollecting } from '../share/useCollecting';
import { useGroupSharing } from '../share/useGroupSharing';
import { useSharing } from '../share/useSharing';

/** What other features of the client do with the selected files. */
export function useAllFileFeatures(files: SelectedFiles): Required<FileFeature> {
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
