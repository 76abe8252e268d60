import { copyFile, mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { runProgram } from './runProgram';

const libreOffice = { name: 'LibreOffice', debianPackage: 'libreoffice' };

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

/** Converts a document with LibreOffice, and hands over the file that comes out; afterwards it is gone. */
export async function runOffice<Result>(
  { source, name, to, infilter, signal }: Conversion,
  take: (file: string) => Result | Promise<Result>,
): Promise<Result> {
  const folder = await mkdtemp(path.join(tmpdir(), 'harbel-office-'));
  try {
    const input = path.join(folder, `document${path.extname(name).toLowerCase()}`);
    const output = path.join(folder, 'out');
    await copyFile(source, input);
    const args = [
      // Of two runs with one profile, one fails.
      `-env:UserInstallation=file://${folder}/profile`,
      '--headless',
      ...(infilter ? [`--infilter=${infilter}`] : []),
      ...['--convert-to', to, '--outdir', output, input],
    ];
    await runProgram({ program: 'soffice', args, from: libreOffice, signal });
    // It never fails: if nothing could be converted, there is nothing.
    const [made] = await readdir(output).catch(() => []);
    if (!made) throw new Error(`LibreOffice could not convert ${name}.`);
    return await take(path.join(output, made));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
