import { useRef, useState } from 'react';
import type { FileActions } from '../fileList/fileMenus';
import { translate } from '../foundation/i18n/i18n';
import { Button, Menu } from '../kit';

/** The button "上传" with its menu, where files can be uploaded. */
export function UploadMenu({ uploadFiles, uploadFolder }: FileActions) {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  if (!uploadFiles || !uploadFolder) return null;
  return (
    <>
      <Button ref={button} theme="primary" icon="upload" menuOpen={open} onClick={() => setOpen(!open)}>
        {translate('上传')}
      </Button>
      <Menu
        open={open}
        anchor={button}
        items={[
          { key: 'files', label: translate('文件'), icon: 'file', onClick: uploadFiles.onClick },
          { key: 'folder', label: translate('文件夹'), icon: 'folder', onClick: uploadFolder.onClick },
        ]}
        onClose={() => setOpen(false)}
      />
    </>
  );
}
