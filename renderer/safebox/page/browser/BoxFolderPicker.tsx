import { useRef } from 'react';
import { translate } from '../../../foundation/i18n/i18n';
import { FolderPicker, type PickerProps } from '../../../picker/FolderPicker';
import { useSafeBoxDirKey, useSafeBoxPdirKey } from '../../safeBoxState';
import { useSafeBox } from '../../service/useSafeBox';

/** Lets a folder of the safe box be chosen. Draw it only while it is open. */
export function BoxFolderPicker(props: PickerProps) {
  const { listSubDirs, createDir } = useSafeBox();
  const rootKey = useSafeBoxDirKey();
  const rootPdirKey = useSafeBoxPdirKey();
  /** The folder above each. */
  const parents = useRef(new Map<string, string>()).current;
  const above = (key: string) => parents.get(key) ?? rootPdirKey;
  return (
    <FolderPicker
      {...props}
      root={{ key: rootKey, name: translate('保险箱') }}
      source={{
        async loadSubDirs(key) {
          const folders = await listSubDirs.runOrThrow(key, above(key));
          for (const folder of folders ?? []) parents.set(folder.key, key);
          return folders;
        },
        createFolder: (pdirKey, dirName) =>
          createDir.runOrThrow({ dirName, pdirKey, ppdirKey: above(pdirKey) }),
      }}
      onConfirm={choice => props.onConfirm({ ...choice, ppdirKey: above(choice.pdirKey) })}
    />
  );
}
