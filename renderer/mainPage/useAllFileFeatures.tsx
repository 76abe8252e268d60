import { Fragment } from 'react';
import { useClipboard } from '../clipboard/useClipboard';
import type { SelectedFiles } from '../drive/SelectedFiles';
import { useFavorites } from '../favorites/useFavorites';
import type { FileFeature } from '../fileList/fileMenus';
import { usePdfConversion } from '../pdf/usePdfConversion';
import { useSafeBoxMove } from '../safebox/useSafeBoxMove';
import { useCollecting } from '../share/useCollecting';
import { useGroupSharing } from '../share/useGroupSharing';
import { useSharing } from '../share/useSharing';
import { useDownloading } from '../transfer/menus/useDownloading';
import { useOfflineDownloads } from '../transfer/menus/useOfflineDownloads';
import { useUploading } from '../transfer/menus/useUploading';

/** What other features of the client do with the selected files. */
export function useAllFileFeatures(files: SelectedFiles): FileFeature {
  const features = {
    uploading: useUploading(files),
    downloading: useDownloading(files),
    clipboard: useClipboard(files),
    offlineDownloads: useOfflineDownloads(files),
    favorites: useFavorites(files),
    sharing: useSharing(files),
    groupSharing: useGroupSharing(files),
    safeBoxMove: useSafeBoxMove(files),
    collecting: useCollecting(files),
    pdfConversion: usePdfConversion(files),
  };
  return {
    actions: Object.assign({}, ...Object.values(features).map(({ actions }) => actions)),
    takeDropped: features.uploading.takeDropped,
    paste: features.clipboard.paste,
    cutKeys: features.clipboard.cutKeys,
    dialogs: Object.entries(features).map(([name, { dialogs }]) => <Fragment key={name}>{dialogs}</Fragment>),
  };
}
