import { useState } from 'react';
import { translate } from '../foundation/i18n/i18n';
import { Button } from '../kit';
import { FolderPicker } from '../picker/FolderPicker';
import type { PickerFolder } from '../picker/treeRows';
import { longName, sample } from './sample';

const folders = (): Record<string, PickerFolder[]> => ({
  root: [
    { key: 'design', name: sample('设计部', 'Design') },
    { key: 'clients', name: sample('客户资料', 'Clients'), subDirCount: 0 },
    { key: 'long', name: longName, subDirCount: 2 },
    ...Array.from({ length: 200 }, (_, index) => ({
      key: `${index}`,
      name: `2026-${index}`,
      subDirCount: 0,
    })),
  ],
  design: [
    { key: 'shoot', name: sample('夏季产品拍摄', 'Summer shoot'), subDirCount: 0 },
    { key: 'brand', name: sample('品牌', 'Brand'), subDirCount: 0 },
  ],
});

export function PickerSample() {
  const [open, setOpen] = useState(false);
  const [known] = useState(folders);
  const close = () => setOpen(false);
  return (
    <>
      <Button id="folders" onClick={() => setOpen(true)}>
        {translate('移动到')}
      </Button>
      {open && (
        <FolderPicker
          title={translate('移动到')}
          confirmText={translate('确认')}
          root={{ key: 'root', name: translate('全部') }}
          source={{
            loadSubDirs: async key => known[key],
            createFolder: async (parentKey, name) => {
              known[parentKey] = [...(known[parentKey] ?? []), { key: name, name, subDirCount: 0 }];
            },
          }}
          disabledKeys={['clients']}
          onConfirm={close}
          onCancel={close}
        />
      )}
    </>
  );
}
