import { useEffect, useRef, useState } from 'react';
import { channels } from '../../../bridge/channels';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { attempt } from '../../kit/message/attempt';
import { DownloadPathDialog } from './DownloadPathDialog';
import {
  type DownloadPathChoice,
  type DownloadPathPrompt,
  registerDownloadPathPrompt,
} from './downloadPathPrompt';

interface OpenPrompt extends DownloadPathPrompt {
  turn: number;
  answer: (choice: DownloadPathChoice | null) => void;
}

/** Asks where downloads shall go, for whichever page starts them. */
export function DownloadLocationPromptHost() {
  const { fs, ipc } = usePlatform();
  const [prompt, setPrompt] = useState<OpenPrompt>();
  const turns = useRef(0);

  useEffect(
    () =>
      registerDownloadPathPrompt(
        next => new Promise(answer => setPrompt({ ...next, answer, turn: ++turns.current })),
      ),
    [],
  );
  // Whoever asked must not wait for a dialog that is gone. A given answer stays.
  useEffect(() => () => prompt?.answer(null), [prompt]);
  if (!prompt) return null;

  const confirm = async (choice: DownloadPathChoice) => {
    prompt.answer(choice);
    setPrompt(undefined);
    if (!choice.setAsDefault) return;
    const settings = await ipc.invoke(channels.settings.getTransfer);
    await ipc.invoke(channels.settings.setTransfer, {
      ...settings,
      downloadPath: choice.savePath,
      useDefaultDownloadPath: true,
    });
  };
  return (
    <DownloadPathDialog
      key={prompt.turn}
      {...prompt}
      onPickDirectory={async defaultPath =>
        (await fs.pickFiles({ openDirectory: true, defaultPath })).filePaths[0]
      }
      onConfirm={choice => void attempt(() => confirm(choice), translate('保存失败，请重试'))}
      onCancel={() => setPrompt(undefined)}
    />
  );
}
