import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import { runOffice } from './runOffice';
import { runProgram } from './runProgram';
import { unifiedText } from './unifiedText';

export type OfficeEnding = 'docx' | 'xlsx' | 'pptx';

/** A document from which nothing can be made. The message is for its owner. */
export class NothingToConvertError extends Error {}

interface PdfConversion {
  /** Where the PDF lies. */
  source: string;
  ending: OfficeEnding;
  signal: AbortSignal;
}

type Take<Result> = (file: string) => Result | Promise<Result>;

/** Makes an office document of a PDF, and hands it over; afterwards it is gone. */
export async function convertPdf<Result>(
  { source, ending, signal }: PdfConversion,
  take: Take<Result>,
): Promise<Result> {
  if (ending === 'pptx') {
    const to = 'pptx:Impress MS PowerPoint 2007 XML';
    const infilter = 'impress_pdf_import';
    return runOffice({ source, name: 'a.pdf', to, infilter, signal }, async file => {
      await unifySlides(file);
      return take(file);
    });
  }

  const text = await runPoppler('pdftotext', ['-layout', source, '-'], signal);
  if (!text.trim()) throw new NothingToConvertError('文档中没有可转换的文字');
  const folder = await mkdtemp(path.join(tmpdir(), 'harbel-pdf-'));
  try {
    if (ending === 'xlsx') {
      const table = path.join(folder, 'a.csv');
      await writeFile(table, csvOf(text));
      // Commas, quotes, UTF-8, from the first line on; what is quoted stays a text.
      const infilter = 'CSV:44,34,76,1,,0,true';
      const to = 'xlsx:Calc MS Excel 2007 XML';
      return await runOffice({ source: table, name: 'a.csv', to, infilter, signal }, take);
    }
    // LibreOffice by itself succeeds, too, with an empty document.
    const page = path.join(folder, 'a.html');
    await runPoppler('pdftohtml', ['-s', '-i', '-noframes', '-enc', 'UTF-8', source, page], signal);
    await writeFile(page, unifiedText(await readFile(page, 'utf8')));
    const infilter = 'HTML (StarWriter)';
    const to = 'docx:MS Word 2007 XML';
    return await runOffice({ source: page, name: 'a.html', to, infilter, signal }, take);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

const runPoppler = (program: string, args: string[], signal: AbortSignal) =>
  runProgram({ program, args, from: { name: program, debianPackage: 'poppler-utils' }, signal });

/** One row a line. Two blanks or more part the cells. */
const csvOf = (text: string) =>
  unifiedText(text)
    .replaceAll('\f', '')
    .split('\n')
    .map(line =>
      line
        .trim()
        .split(/\s{2,}/)
        .map(cellOf)
        .join(','),
    )
    .join('\n');

/** Numbers are no longer exact beyond 15 digits, and lose zeros at their beginning. */
const cellOf = (cell: string) =>
  /^-?(0|[1-9]\d{0,14})(\.\d+)?$/.test(cell) ? cell : `"${cell.replaceAll('"', '""')}"`;

async function unifySlides(file: string): Promise<void> {
  const parts = unzipSync(await readFile(file));
  for (const [name, content] of Object.entries(parts))
    if (/^ppt\/slides\/[^/]+\.xml$/.test(name)) parts[name] = strToU8(unifiedText(strFromU8(content)));
  await writeFile(file, zipSync(parts));
}
