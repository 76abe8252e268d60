import { useDiskController } from '../drive/useDiskController';
import { useUser } from '../foundation/account/useUser';
import { translate } from '../foundation/i18n/i18n';
import { FolderPicker, type PickerProps } from './FolderPicker';

/** Lets a folder of the drive be chosen. Draw it only while it is open. */
export function DirPickerDialog(props: PickerProps) {
  const { mainDirKey } = useUser();
  const { loadSubDirs, createFolder } = useDiskController({ subscribeDir: false });
  return (
    <FolderPicker
      // A dialog that was opened before the main folder is known begins anew with it.
      key={mainDirKey}
      {...props}
      // Nothing can go into a folder that isn't known yet.
      selfDisabledKeys={['', ...(props.selfDisabledKeys ?? [])]}
      root={{ key: mainDirKey ?? '', name: translate('全部') }}
      source={{ loadSubDirs: loadSubDirs.runOrThrow, createFolder: createFolder.runOrThrow }}
    />
  );
}
