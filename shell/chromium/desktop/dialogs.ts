import path from 'node:path';
import { centreOf, centreOfClient } from '../../centreOf';
import type { DialogLanguage, DialogQuestion, DialogReply, DialogTask, FileTask } from '../../dialogMessages';
import type {
  MessageOptions,
  OpenOptions,
  SaveOptions,
  ShellDialogs,
  ShellLog,
  ShellPage,
  ShellWindow,
  ShellWindows,
  Size,
} from '../../types';
import { createFolder, exists, isFolder, listFolder, reasonOf } from './folders';
import { places } from './places';
import { userFolder } from './userFolder';

/** People may take their time; a timer can't wait any longer than this. */
const noLimit = 2 ** 31 - 1;
const fileDialogSize: Size = { width: 720, height: 520 };
/** Until the page is painted. */
const backgrounds = { light: '#FFFFFF', dark: '#091110' };

interface DialogNeeds {
  /** The client's name, for dialogs without a title. */
  name: string;
  windows: ShellWindows;
  /** Address of the folder with the shell's own pages. */
  shellPages: string;
  language(): DialogLanguage;
  theme(): 'light' | 'dark';
  log: ShellLog;
}

/** What a question of the page leads to: a reply, or the end of the dialog. */
type Outcome<Answer> = DialogReply | { kind: 'end'; answer: Answer };

/** Dialogs are pages of our own: the browser's don't tell the path, and tests can't answer them. */
export class PageDialogs implements ShellDialogs {
  /** Where the last file was opened or saved. */
  private lastFolder = userFolder('home');

  constructor(private readonly needs: DialogNeeds) {}

  async save(options: SaveOptions, parent?: ShellWindow): Promise<string | null> {
    const [file] = await this.chooseFiles('save', options, parent);
    return file ?? null;
  }

  open({ wanted, ...options }: OpenOptions, parent?: ShellWindow): Promise<string[]> {
    return this.chooseFiles(wanted, options, parent);
  }

  async message(options: MessageOptions, parent?: ShellWindow): Promise<number> {
    const { buttons, cancelButton = buttons.length - 1 } = options;
    const answer = await this.show<number>(
      { kind: 'message', language: this.needs.language(), options },
      { title: options.title, size: { width: 440, height: 200 }, fitsContent: true },
      parent,
      async question => ({ kind: 'end', answer: question.kind === 'press' ? question.button : cancelButton }),
    );
    return answer ?? cancelButton;
  }

  private async chooseFiles(
    kind: FileTask['kind'],
    options: SaveOptions,
    parent: ShellWindow | undefined,
  ): Promise<string[]> {
    const task = this.fileTask(kind, options);
    const chosen = await this.show<string[]>(task, { size: fileDialogSize }, parent, async question =>
      answerFileQuestion(await task, question),
    );
    if (!chosen?.[0]) return [];
    this.lastFolder = path.dirname(chosen[0]);
    return chosen;
  }

  private async fileTask(
    kind: FileTask['kind'],
    { title, defaultPath = '', filters = [] }: SaveOptions,
  ): Promise<FileTask> {
    const start = path.resolve(this.lastFolder, defaultPath);
    const namesFolder = !defaultPath || (await isFolder(start));
    return {
      kind,
      title,
      filters,
      name: namesFolder ? '' : path.basename(start),
      language: this.needs.language(),
      places: await places(),
      folder: await this.firstFolder(namesFolder ? start : path.dirname(start)),
    };
  }

  /** The nearest folder that can be read, upwards from the wanted one. */
  private async firstFolder(folder: string): Promise<FileTask['folder']> {
    try {
      return await listFolder(folder);
    } catch {
      const parent = path.dirname(folder);
      return parent === folder ? { path: folder, entries: [] } : this.firstFolder(parent);
    }
  }

  /** Nothing when the dialog's window went away before it had an answer. */
  private async show<Answer>(
    task: DialogTask | Promise<DialogTask>,
    look: { title?: string; size: Size; fitsContent?: boolean },
    parent: ShellWindow | undefined,
    answer: (question: DialogQuestion) => Promise<Outcome<Answer>>,
  ): Promise<Answer | undefined> {
    const { windows, shellPages, name, log } = this.needs;
    const { title = name, size, fitsContent = false } = look;
    const theme = this.needs.theme();
    const window = windows.create({
      ...size,
      title,
      background: backgrounds[theme],
      resizable: !fitsContent,
      minimizable: false,
      maximizable: false,
      content: 'outside',
    });
    const page = window.page!;
    const stops = [
      parent?.closed.on(() => window.destroy()),
      parent?.focusChanged.on(focused => focused && window.focus()),
      // Else a click beside the dialog changes what its answer is for.
      parent?.blockInput(),
    ];
    const closed = new Promise<undefined>(resolve => window.closed.once(() => resolve(undefined)));
    const talk = async () => {
      const loaded = new Promise<void>((resolve, reject) => {
        page.loaded.once(resolve);
        page.loadFailed.once(({ description }) => reject(new Error(description)));
      });
      page.load(`${shellPages}dialog.html`);
      const [shown] = await Promise.all([task, loaded]);
      window.setTitle(title);
      const height = await page.evaluate<number>(`dialog.open(JSON.parse(${asCode(shown)}), '${theme}')`);
      if (fitsContent)
        window.setBounds({ height: window.bounds.height + height - window.contentSize.height });
      const place = () => {
        const position = parent ? centreOf(parent, size) : centreOfClient(windows, size);
        if (position) window.setBounds(position);
      };
      place();
      // A window that has just opened hears of its place late.
      stops.push(parent?.moved.on(place));
      window.show();
      return converse(page, answer);
    };
    try {
      return await Promise.race([closed, talk()]);
    } catch (error) {
      if (!window.destroyed) log.error('[Dialogs] a dialog failed:', error);
      return undefined;
    } finally {
      for (const stop of stops) stop?.();
      window.destroy();
    }
  }
}

async function converse<Answer>(
  page: ShellPage,
  answer: (question: DialogQuestion) => Promise<Outcome<Answer>>,
): Promise<Answer> {
  for (;;) {
    const question = await page.evaluate<DialogQuestion>('dialog.host.nextQuestion()', noLimit);
    const outcome = await answer(question);
    if (outcome.kind === 'end') return outcome.answer;
    await page.evaluate(`dialog.host.reply(JSON.parse(${asCode(outcome)}))`);
  }
}

async function answerFileQuestion(task: FileTask, question: DialogQuestion): Promise<Outcome<string[]>> {
  try {
    switch (question.kind) {
      case 'list':
        return { kind: 'folder', folder: await listFolder(question.path) };
      case 'create':
        return { kind: 'folder', folder: await createFolder(question.folder, question.name) };
      case 'choose': {
        const { folder, names, replaces } = question;
        const paths = names.length ? names.map(name => path.resolve(folder, name)) : [folder];
        return task.kind === 'save' ? await judgeTarget(paths[0]!, replaces) : { kind: 'end', answer: paths };
      }
      default:
        return { kind: 'end', answer: [] };
    }
  } catch (error) {
    return { kind: 'failed', reason: reasonOf(error) };
  }
}

/** A typed name may lead to a folder, to a file that is there, or into nowhere. */
async function judgeTarget(target: string, replaces: boolean): Promise<Outcome<string[]>> {
  if (await isFolder(target)) return { kind: 'folder', folder: await listFolder(target) };
  if (!(await isFolder(path.dirname(target)))) return { kind: 'failed', reason: 'missing' };
  if (!replaces && (await exists(target))) return { kind: 'exists', name: path.basename(target) };
  return { kind: 'end', answer: [target] };
}

/** A text that is parsed in the page, so that nothing in it can become code. */
function asCode(value: unknown): string {
  return JSON.stringify(JSON.stringify(value));
}
