import { useCallback, useEffect, useState } from 'react';
import { channels } from '../../bridge/channels';
import type { CloudDir } from '../../common/cloudDir';
import { useDiskController } from '../drive/useDiskController';
import { selectIsUnlocked } from '../foundation/account/useUser';
import { translate } from '../foundation/i18n/i18n';
import { usePlatform } from '../foundation/platform/usePlatform';
import { useAppSelector } from '../foundation/store/appState';
import { DirPickerDialog } from './DirPickerDialog';
import type { DirPickerChoice } from './FolderPicker';

/** Lets a folder be chosen for another window, whichever page is on screen. */
export function CloudDirPickerHost() {
  const { ipc } = usePlatform();
  const isUnlocked = useAppSelector(selectIsUnlocked);
  const [requestId, setRequestId] = useState('');

  useEffect(
    () =>
      ipc.on(channels.cloudDirPicker.open, request => {
        if (request.requestId) setRequestId(request.requestId);
      }),
    [ipc],
  );

  const answer = useCallback(
    (result: CloudDir | null) => {
      ipc.send(channels.cloudDirPicker.result, { requestId, result });
      // Another request may have taken the place of this one.
      setRequestId(shown => (shown === requestId ? '' : shown));
    },
    [ipc, requestId],
  );
  // The page below may be asking for the independent password, and this stands above all pages.
  useEffect(() => {
    if (requestId && !isUnlocked) answer(null);
  }, [requestId, isUnlocked, answer]);

  return requestId && isUnlocked && <RequestedPicker key={requestId} onAnswer={answer} />;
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
