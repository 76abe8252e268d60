import { createContext, use } from 'react';
import type { FileFeature } from '../fileList/fileMenus';
import type { SelectedFiles } from './SelectedFiles';

/** A hook: what the client's features do with selected files. Only the main page knows them all. */
export const FileFeaturesContext = createContext<(files: SelectedFiles) => FileFeature>(() => ({
  actions: {},
}));

export const useFileFeatures = (files: SelectedFiles): FileFeature => use(FileFeaturesContext)(files);
