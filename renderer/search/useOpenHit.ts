import { use } from 'react';
import { useNavigate } from 'react-router';
import { ServiceContainerContext } from '../foundation/container/useService';
import type { FilesNavState } from '../foundation/page/navigationBus';
import { noteServiceToken } from '../note/service/NoteService';
import { usePreview } from '../preview/usePreview';
import type { SearchHit } from './records';
import { searchHitToDiskItem } from './searchHitToDiskItem';

/** Opens a hit where its kind is shown. Whoever calls it draws `preview`. */
export function useOpenHit() {
  const navigate = useNavigate();
  const container = use(ServiceContainerContext)!;
  const { previewFile, prelaunchPlayer, preview } = usePreview();

  const openFolder = (state: FilesNavState) => void navigate('/files/all', { state });
  /** The others of the list are those that can be leafed through from there. */
  const openHit = (hit: SearchHit, list = (): readonly SearchHit[] => [hit]): void => {
    const { type, key, name } = hit;
    if (type === 'dir') openFolder({ targetDirKey: key, targetDirName: name });
    else if (type === 'file') {
      const item = searchHitToDiskItem(hit);
      const itemOf = (other: SearchHit) => (other === hit ? item : searchHitToDiskItem(other));
      void previewFile(item, () => list().map(itemOf));
    } else {
      container.resolve(noteServiceToken).selectNote(key);
      void navigate('/files/note');
    }
  };
  return { openHit, openFolder, prelaunchPlayer, preview };
}
