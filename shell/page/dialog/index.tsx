import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import type { DialogTask } from '../../dialogMessages';
import '../../../resources/look/tokens.css';
import '../../../resources/look/base.css';
import './dialog.css';
import { FileDialog } from './FileDialog';
import { Host } from './Host';
import { MessageDialog } from './MessageDialog';
import { texts } from './texts';

declare global {
  /** What the host calls. */
  var dialog: { open(task: DialogTask, theme: 'light' | 'dark'): number; host: Host };
}

const container = document.getElementById('root')!;
const root = createRoot(container);
const host = new Host();

globalThis.dialog = {
  host,
  /** Answers the height that the content wants. */
  open(task, theme) {
    document.documentElement.lang = task.language;
    document.documentElement.dataset.theme = theme;
    if (task.kind !== 'message') document.title = task.title ?? texts[task.language].titles[task.kind];
    addEventListener('keydown', event => {
      // A question inside the page takes the key for itself.
      if (event.key === 'Escape' && !event.defaultPrevented && !document.querySelector('dialog'))
        void host.ask({ kind: 'cancel' });
    });
    const content =
      task.kind === 'message' ? (
        <MessageDialog options={task.options} press={button => void host.ask({ kind: 'press', button })} />
      ) : (
        <FileDialog task={task} texts={texts[task.language]} host={host} />
      );
    flushSync(() => root.render(content));
    return container.firstElementChild!.clientHeight;
  },
};
