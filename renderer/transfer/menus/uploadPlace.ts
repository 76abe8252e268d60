import type { DirPathEntry } from '../../drive/records';
import { translate } from '../../foundation/i18n/i18n';
import type { DirPickerChoice } from '../../picker/FolderPicker';
import type { UploadIntent } from '../model/records';

/** A cloud folder that uploads go to, with the path that the list shows for it. */
export type UploadPlace = Pick<UploadIntent, 'pdirKey' | 'ppdirKey' | 'targetPath'>;

/** The last folder of the path, which begins with the main folder. None as long as there is no path. */
export function placeOfPath(path: readonly DirPathEntry[]): UploadPlace | undefined {
  const folder = path.at(-1);
  if (!folder) return undefined;
  return {
    pdirKey: folder.key,
    ppdirKey: path.at(-2)?.key ?? '',
    targetPath: [translate('Harbel'), ...path.slice(1).map(({ name }) => name)].join('/'),
  };
}

export const placeOfChoice = ({ pdirKey, ppdirKey, name }: DirPickerChoice): UploadPlace => ({
  pdirKey,
  ppdirKey,
  // Only the main folder has none above it.
  targetPath: ppdirKey && name ? translate('Harbel/{{name}}', { name }) : translate('Harbel'),
});
