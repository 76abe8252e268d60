import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import type { DiskItem } from '../../common/diskItem';
import type { ClipboardFiles } from '../../main/native/clipboard/ClipboardMonitor';
import { ClipboardNativeService } from '../../main/native/clipboard/ClipboardNativeService';
import type { PlatformAdapter } from '../foundation/platform/PlatformAdapter';
import { ClipboardService } from './ClipboardService';

const noFiles: ClipboardFiles = { filePaths: [], cut: false };
const items = [{ key: 'a' }] as DiskItem[];

/** The clipboard's two halves, the page's and the host's, on a system whose programs use it, too. */
function desktop() {
  let files = noFiles;
  let tellChange = () => {};
  let tellPaste: (newPath: string) => void = () => {};
  const host = new ClipboardNativeService(
    {
      copy: file => void (files = { filePaths: [file], cut: false }),
      getClipboardFiles: () => files,
      registerPasteReceiver: receive => void (tellPaste = receive),
      clipboardChanged: listener => void (tellChange = listener),
      clearClipboard: () => void (files = noFiles),
    },
    { path: tmpdir(), isOwn: false },
  );
  const nothing = () => {};
  const page = new ClipboardService({
    nativeCopy: async (id: unknown) => host.copy(id, nothing),
    nativeCut: async (id: unknown) => host.cut(id, nothing, nothing),
    nativePaste: async () => host.paste(),
    nativeGetPasteValue: async () => host.getPasteValue(),
    onPasteReceived(listener) {
      host.onPasteReceived(listener);
      return nothing;
    },
    onClipboardChanged(listener) {
      host.onClipboardChanged(listener);
      return nothing;
    },
  } as PlatformAdapter['clipboard']);
  const happened: string[] = [];
  page.onPasteToLocal(({ action }, folder) => happened.push(`${action} to ${folder}`));
  const otherCopies = (now: ClipboardFiles) => {
    files = now;
    tellChange();
  };

  const steps = {
    copy: () => page.copy(items, 'dir'),
    cut: () => page.cut(items, 'dir'),
    /** Local files come first, as on the page. */
    async paste() {
      const local = await page.getLocalFilePaths();
      happened.push(local ? `${local.isCut ? 'cut' : 'copied'} files` : (page.pasteInApp()?.action ?? '-'));
    },
    'other text': () => otherCopies(noFiles),
    'other files': () => otherCopies({ filePaths: ['/home/me/a.txt'], cut: true }),
    'paste outside'() {
      for (const file of files.filePaths) tellPaste(path.join('/home/me', path.basename(file)));
    },
  };
  return { page, steps, happened };
}

type Step = keyof ReturnType<typeof desktop>['steps'];

test.each<[steps: Step[], happened: string[], left: string]>([
  [['paste'], ['-'], 'nothing'],
  [['copy', 'paste', 'paste'], ['copy', 'copy'], 'copy'],
  [['cut', 'paste', 'paste'], ['cut', '-'], 'nothing'],
  [['cut', 'copy', 'paste', 'paste'], ['copy', 'copy'], 'copy'],
  [['cut', 'other text', 'paste'], ['-'], 'nothing'],
  [['copy', 'other text', 'paste'], ['copy'], 'copy'],
  [['copy', 'other files', 'paste', 'paste'], ['cut files', 'cut files'], 'copy and files'],
  [['other files', 'cut', 'paste'], ['cut'], 'nothing'],
  [['copy', 'paste outside', 'paste outside'], ['copy to /home/me', 'copy to /home/me'], 'copy'],
  [['cut', 'paste outside', 'paste outside', 'paste'], ['cut to /home/me', '-'], 'nothing'],
])('%j', async (steps, happened, left) => {
  const { page, steps: can, happened: seen } = desktop();
  for (const step of steps) await can[step]();
  expect(seen).toEqual(happened);
  await expect
    .poll(() => {
      const { copied, hasLocalFiles } = page.getState();
      return [copied?.action, hasLocalFiles && 'files'].filter(Boolean).join(' and ') || 'nothing';
    })
    .toBe(left);
});
