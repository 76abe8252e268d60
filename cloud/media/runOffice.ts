import { copyFile, mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { FailedProgramError, runProgram } from './runProgram';

const libreOffice = { name: 'LibreOffice', debianPackage: 'libreoffice' };

/** Pictures that a document takes from elsewhere stay out: it could show others' files, or tell somebody who reads it. */
const settings = `<?xml version="1.0" encoding="UTF-8"?>
<oor:items xmlns:oor="http://openoffice.org/2001/registry">
<item oor:path="/org.openoffice.Office.Common/Security/Scripting">
<prop oor:name="BlockUntrustedRefererLinks" oor:op="fuse"><value>true</value></prop>
</item>
</oor:items>`;

interface Conversion {
  /** The content, and the name by which LibreOffice knows its kind. */
  source: string;
  name: string;
  /** An ending, with a filter if need be: "pdf", "docx:MS Word 2007 XML". */
  to: string;
  /** How the content is read, where its kind doesn't say it. */
  infilter?: string;
  signal?: AbortSignal;
}

const running = new Set<Promise<unknown>>();

/** Of several first starts on a machine one can fail without a reason. It runs once more when the others are through. */
async function withSecondTry(run: () => Promise<unknown>): Promise<void> {
  const first = run();
  running.add(first);
  try {
    await first;
  } catch (error) {
    if (!(error instanceof FailedProgramError)) throw error;
    running.delete(first);
    await Promise.allSettled(running);
    await run();
  } finally {
    running.delete(first);
  }
}

/** Converts a document with LibreOffice, and hands over the file that comes out; afterwards it is gone. */
export async function runOffice<Result>(
  { source, name, to, infilter, signal }: Conversion,
  take: (file: string) => Result | Promise<Result>,
): Promise<Result> {
  const folder = await mkdtemp(path.join(tmpdir(), 'harbel-office-'));
  try {
    const input = path.join(folder, `document${path.extname(name).toLowerCase()}`);
    const output = path.join(folder, 'out');
    const profile = path.join(folder, 'profile');
    await copyFile(source, input);
    await mkdir(path.join(profile, 'user'), { recursive: true });
    await writeFile(path.join(profile, 'user/registrymodifications.xcu'), settings);
    const args = [
      // Of two runs with one profile, one fails.
      `-env:UserInstallation=file://${profile}`,
      '--headless',
      ...(infilter ? [`--infilter=${infilter}`] : []),
      ...['--convert-to', to, '--outdir', output, input],
    ];
    await withSecondTry(() => runProgram({ program: 'soffice', args, from: libreOffice, signal }));
    // It never fails for the document's sake: if nothing could be converted, there is nothing.
    const [made] = await readdir(output).catch(() => []);
    if (!made) throw new Error(`LibreOffice could not convert ${name}.`);
    return await take(path.join(output, made));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
