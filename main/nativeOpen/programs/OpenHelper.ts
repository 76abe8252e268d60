/*
 * Opens a file in a desktop program and answers which application took it. On macOS a file with an
 * extension from the table goes first to a named program through `open -a`; if that fails, a
 * dialog asks whether the system's default may have it instead. With consent, on other platforms
 * and for other extensions, the file goes to `desktop.openPath`. Refusal and failure leave as
 * thrown errors, so an answer means that the file was handed over.
 */
import path from 'node:path';
import { HostFailure } from '../../../common/hostFailure';
import type { Language } from '../../../common/settings';
import type { ShellDesktop, ShellDialogs } from '../../../shell/types';
import { createMainLogger } from '../../log/logger';
import { type RunCommand, runCommand } from '../../runCommand';

const log = createMainLogger('native-open:open-helper');

/** What stands for the application that the system itself chooses. */
export const systemApp = 'system';

const preferredApps: Record<string, string> = {
  docx: 'Microsoft Word',
  doc: 'Microsoft Word',
  xls: 'Microsoft Excel',
  xlsx: 'Microsoft Excel',
  ppt: 'Microsoft PowerPoint',
  pptx: 'Microsoft PowerPoint',
};

/** The person would rather not open it than with another program. */
export class OpenDeclined extends Error {
  override name = 'OpenDeclined';
}

/** A page may still show the file in another way. */
export class NoProgram extends HostFailure {
  override name = 'NoProgram';

  constructor() {
    super('open/no-program');
  }
}

interface OpenHelperNeeds {
  desktop: Pick<ShellDesktop, 'openPath'>;
  dialogs: Pick<ShellDialogs, 'message'>;
  language(): Language;
  platform?: NodeJS.Platform;
  run?: RunCommand;
}

/** Gives a file to the program that edits it. */
export class OpenHelper {
  constructor(private readonly needs: OpenHelperNeeds) {}

  /** Answers which application has it. Throws why none has it, or that the person declined. */
  async doOpenWait(file: string): Promise<{ appName: string }> {
    const { desktop, platform = process.platform } = this.needs;
    // False off macOS and undefined for an extension without an entry, and both skip the preferred
    // program. `Report.DOCX` gives `.DOCX`, then `docx`, then `Microsoft Word`.
    const appName = platform === 'darwin' && preferredApps[path.extname(file).slice(1).toLowerCase()];
    if (appName) {
      if (await this.tryOpenWithApp(file, appName)) return { appName };
      if (!(await this.confirmWithUser(file, appName))) throw new OpenDeclined();
    }
    const problem = await desktop.openPath(file);
    if (problem === 'no-program') throw new NoProgram();
    // An empty answer from `openPath` is taken as success. Any text other than `no-program` ends
    // here as the same failure.
    if (problem) throw new HostFailure('open/no-file');
    return { appName: systemApp };
  }

  private async tryOpenWithApp(file: string, appName: string): Promise<boolean> {
    const { run = runCommand } = this.needs;
    // `open` ends with an error when it can't find the application, and that is what leads to the
    // dialog in `doOpenWait`.
    const { error } = await run('open', ['-a', appName, file]);
    if (!error) log.info(`[open-helper] opened with preferred app: ${appName}`);
    return !error;
  }

  private async confirmWithUser(file: string, appName: string): Promise<boolean> {
    const { dialogs, language } = this.needs;
    const { title, message, buttons } = texts[language()];
    const pressed = await dialogs.message({
      type: 'warning',
      title,
      message: message(path.basename(file), appName),
      buttons,
      defaultButton: 0,
      cancelButton: 1,
    });
    if (pressed !== 0) log.info('[open-helper] user cancelled dialog');
    return pressed === 0;
  }
}

/**
 * `confirmWithUser` compares the pressed index with the order of `buttons`, so consent must stay
 * first and refusal second in each language.
 */
const texts: Record<
  Language,
  { title: string; message(file: string, appName: string): string; buttons: string[] }
> = {
  'zh-CN': {
    title: '本地编辑',
    message: (file, appName) =>
      `文件${file}\n将用默认程序打开（未检测到 ${appName}），文件格式变化可能导致无法正常同步编辑内容，继续吗？`,
    buttons: ['确认', '取消'],
  },
  'en-US': {
    title: 'Edit locally',
    message: (file, appName) =>
      `${file}\nopens with the default program, since ${appName} was not found. If that changes the file's format, your edits may not sync. Go on?`,
    buttons: ['OK', 'Cancel'],
  },
};
