import type { DiskItem } from '../../common/diskItem';
import type { SelectedFiles } from '../drive/SelectedFiles';
import type { FileFeature } from '../fileList/fileMenus';
import { fileKindOfItem } from '../fileList/kinds/fileKinds';
import { translate } from '../foundation/i18n/i18n';
import { beaconMultiselect } from '../telemetry/usageBeacon';
import { useShareDialog } from './dialog/useShareDialog';
import type { ShareCreateInput } from './records';

/** Makes a link to the selected files. */
export function useSharing({ selected }: SelectedFiles): FileFeature {
  const { share, dialog } = useShareDialog();
  return {
    actions: {
      share: {
        label: translate('分享'),
        icon: 'share',
        onClick() {
          beaconMultiselect('share');
          share(shareOf(selected), selected.length > 1 ? 'folder' : fileKindOfItem(selected[0]!));
        },
      },
    },
    dialogs: dialog,
  };
}

const shareOf = (items: readonly DiskItem[]): ShareCreateInput => ({
  shareName:
    items.length > 1
      ? translate('{{name}}等{{count}}个文件', { name: items[0]!.name, count: items.length })
      : items[0]!.name,
  fileList: items
    .filter(({ isDir }) => !isDir)
    .map(({ parentKey, key }) => ({ pdirKey: parentKey, fileId: key })),
  dirList: items
    .filter(({ isDir }) => isDir)
    .map(({ parentKey, key }) => ({ pdir_key: parentKey, dir_key: key })),
});
