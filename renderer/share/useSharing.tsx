import type { DiskItem } from '../../common/diskItem';
import type { SelectedFiles } from '../drive/SelectedFiles';
import type { FileFeature } from '../fileList/fileMenus';
import { fileKindOfItem } from '../fileList/kinds/fileKinds';
import { translate } from '../foundation/i18n/i18n';
import { beaconMultiselect } from '../telemetry/usageBeacon';
import { useShareDialog } from './dialog/useShareDialog';
import type { ShareCreateInput } from './records';

/** Makes a link to the selected files. */
export function useSharing({ selected, notes = [] }: SelectedFiles): FileFeature {
  const { share, dialog } = useShareDialog();
  const [first, ...others] = [...selected, ...notes];
  const kind = others.length ? 'folder' : notes.length ? 'note' : first && fileKindOfItem(first);
  return {
    actions: {
      share: kind && {
        label: translate('分享'),
        icon: 'share',
        onClick() {
          beaconMultiselect('share');
          share(shareOf(selected, notes), kind);
        },
      },
    },
    dialogs: dialog,
  };
}

const shareOf = (items: readonly DiskItem[], notes: readonly DiskItem[]): ShareCreateInput => ({
  shareName: nameOf([...items, ...notes]),
  fileList: items
    .filter(({ isDir }) => !isDir)
    .map(({ parentKey, key }) => ({ pdirKey: parentKey, fileId: key })),
  dirList: items
    .filter(({ isDir }) => isDir)
    .map(({ parentKey, key }) => ({ pdir_key: parentKey, dir_key: key })),
  noteList: notes.map(({ key }) => key),
});

/** The same in every language: by this ending, a link to several items is known for one. */
const nameOf = ([first, ...others]: readonly DiskItem[]): string =>
  others.length ? `${first!.name}等${others.length + 1}个文件` : first!.name;
