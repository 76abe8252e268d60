import { useMemo } from 'react';
import { useFileFeatures } from '../drive/fileFeatures';
import type { SelectedFiles } from '../drive/SelectedFiles';
import { type FileAction, type FileActions, withRefusals } from '../fileList/fileMenus';
import { itemsIn } from '../fileList/rows/useListRows';
import { detailsOf } from '../files/itemDetails';
import { useFileActions } from '../files/useFileActions';
import { translate } from '../foundation/i18n/i18n';
import { archiveOpenState } from '../foundation/page/navigationBus';
import { previewTypeOf } from '../preview/previewTypeOf';
import { DeleteHitsDialog } from './DeleteHitsDialog';
import type { SearchHit } from './records';
import { searchHitToDiskItem } from './searchHitToDiskItem';
import { type HitRows, isFile } from './useHitRows';
import { useOpenHit } from './useOpenHit';
import { useSearch } from './useSearch';

/** What can be done with the selected hits: what files offer everywhere, and the way to their folder. */
export function useHitActions({ rows, selectedHits, clearSelection, refresh }: HitRows) {
  const { removeItems } = useSearch();
  const { openHit, openFolder, prelaunchPlayer, preview } = useOpenHit();
  const selected = useMemo(() => selectedHits.filter(isFile).map(searchHitToDiskItem), [selectedHits]);
  const files: SelectedFiles = {
    selected,
    refresh,
    clearSelection,
    downloadsAtOnce: true,
    gathered: {
      removed: items => removeItems(items.map(({ key }) => key)),
      moved: refresh,
      renamed: refresh,
    },
  };

  const open = (hit: SearchHit) => {
    const item = searchHitToDiskItem(hit);
    if (isFile(hit) && previewTypeOf(item) === 'compress') return openFolder(archiveOpenState(item));
    openHit(hit, () => itemsIn(rows).filter(isFile));
  };
  const own = useFileActions({
    ...files,
    describe: detailsOf,
    DeleteDialog: DeleteHitsDialog,
    onOpen: () => open(selectedHits[0]!),
  });
  const features = useFileFeatures(files);
  const only = selectedHits.length === 1 ? selected[0] : undefined;
  const locate: FileAction = {
    label: translate('跳转到所在目录'),
    icon: 'folder',
    disabled: !only,
    onClick: () => only?.parentKey && openFolder({ targetDirKey: only.parentKey }),
  };
  // Notes can be opened, too.
  const openOne = { ...own.actions.open!, disabled: selectedHits.length !== 1 };
  const actions: FileActions = { ...own.actions, open: openOne, locate, ...features.actions };
  if (!selected.length) actions.delete = undefined;

  return {
    actions: withRefusals(actions, !selectedHits.every(isFile)),
    leaving: own.leaving,
    open,
    prelaunchPlayer: (hit: SearchHit) => prelaunchPlayer(searchHitToDiskItem(hit)),
    dialogs: (
      <>
        {own.dialogs}
        {features.dialogs}
        {preview}
      </>
    ),
  };
}
