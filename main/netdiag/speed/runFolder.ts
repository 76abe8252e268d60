import { type CloudDir, createCloudDir } from '../cloud';
import { type BatchFile, runFileBatch } from './runFileBatch';
import type { CaseOutcome, DriveCaseRun } from './UploadCaseRun';

const kibibyte = 1024;
const sizes = [256, 512, 1024, 1536, 1792].map(size => size * kibibyte);
const makers = 6;

/** A whole folder of small files. The making of its subfolders counts, too. */
export async function runFolder(run: DriveCaseRun): Promise<CaseOutcome> {
  const { needs, test, sending, dir } = run;
  const { dirCount = 0, fileCount } = test;
  const startedAt = performance.now();
  const dirs: CloudDir[] = [];
  let next = 0;
  const make = async () => {
    while (next < dirCount) {
      needs.signal.throwIfAborted();
      const index = next++;
      dirs[index] = await createCloudDir(sending.webapp, dir, `dir_${numbered(index)}`);
    }
  };
  await Promise.all(Array.from({ length: makers }, make));
  const mkdirMs = Math.round(performance.now() - startedAt);
  needs.log('info', `[${test.label}] 已创建 ${dirCount} 个子目录（${mkdirMs} ms）`);

  const perDir = fileCount / dirCount;
  const files = Array.from({ length: fileCount }, (_, index): BatchFile => {
    const name = `file_${numbered(index % perDir)}.bin`;
    return { name, size: sizes[index % sizes.length]!, dir: dirs[Math.floor(index / perDir)]! };
  });
  return runFileBatch(run, { files, prefetch: 40, startedAt, more: { mkdirMs } });
}

/** From 001 on. */
export const numbered = (index: number) => String(index + 1).padStart(3, '0');
