import { useEffect, useState } from 'react';
import { channels } from '../../bridge/channels';
import type { CloudDir } from '../../common/cloudDir';
import { useDiskController } from '../drive/useDiskController';
import { translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import { DirPickerDialog } from './DirPickerDialog';
import type { DirPickerChoice } from './FolderPicker';

/** Lets a folder be chosen for another window, whichever page is on screen. */
export function CloudDirPickerHost() {
  const { ipc } = usePlatform();
  const [requestId, setRequestId] = useState('');

  useEffect(
    () =>
      ipc.on(channels.cloudDirPicker.open, request => {
        if (request.requestId) setRequestId(request.requestId);
      }),
    [ipc],
  );

  const answer = (result: CloudDir | null) => {
    ipc.send(channels.cloudDirPicker.result, { requestId, result });
    // Another request may have taken the place of this one.
    setRequestId(shown => (shown === requestId ? '' : shown));
  };
  return requestId && <RequestedPicker key={requestId} onAnswer={answer} />;
}

function RequestedPicker({ onAnswer }: { onAnswer: (result: CloudDir | null) => void }) {
  const { getBreadcrumb } = useDiskController({ subscribeDir: false });
  const confirm = async ({ pdirKey, ppdirKey }: DirPickerChoice) => {
    const path = (await getBreadcrumb.run(pdirKey).catch(() => undefined)) ?? [];
    const names = path.map(({ name }) => name);
    onAnswer({ dirKey: pdirKey, ppdirKey, name: names.at(-1) ?? '', path: names.join(' / ') });
  };
  return (
    <DirPickerDialog
      title={translate('选择上传位置')}
      confirmText={translate('选择此目录')}
      onConfirm={confirm}
      onCancel={() => onAnswer(null)}
    />
  );
}
