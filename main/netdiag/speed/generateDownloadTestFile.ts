import { truncate } from 'node:fs/promises';
import path from 'node:path';
import { signalAfter } from '../../../common/limit';
import { type CleanupResult, formatDiagSize } from '../../../common/netDiag';
import { type CloudDir, listCloudDir, type Webapp } from '../cloud';
import type { DiagLog } from '../DiagLog';
import { scratchFiles } from '../scratch';
import type { CloudFile } from './findDownloadCandidates';
import { RateMeter, type TellRate } from './RateMeter';
import { type SendNeeds, type SentFile, sendFile } from './sendFile';
import { TestDir, type TestDirNeeds } from './TestDir';
import { unsentBytes } from './unsentBytes';

/** So long the line shows what it takes. */
const lookMs = 5000;
const longestMs = 60_000;
const fittingMs = 30_000;
const fileName = 'download-speed-test.bin';
const longestMinutes = 5;
const smallestSize = 2 * 2 ** 20;

interface GeneratedFile extends CloudFile {
  cleanup(): Promise<CleanupResult>;
}

/** A file in the drive that is large enough to be measured. Whoever gets it has to clean up. */
export async function generateDownloadTestFile(
  needs: SendNeeds & TestDirNeeds & { log: DiagLog; signal: AbortSignal },
  mainDir: CloudDir,
  wantedSize: number,
  onProgress: (bytes: number, size: number, bps: number) => void,
): Promise<GeneratedFile> {
  const { webapp, engine, log, signal } = needs;
  if (engine.unavailableReason) throw new Error(engine.unavailableReason);
  const testDir = TestDir.plan(needs, mainDir, '下载测速', Date.now());
  const cleanup = async (): Promise<CleanupResult> => {
    const removal = await testDir.remove();
    if (!removal) return { ok: true, message: '本地临时测试文件已删除' };
    if (!removal.ok) return removal;
    const place = `云端目录「${testDir.name}」已从回收站彻底删除`;
    return { ok: true, message: `已删除自动生成的测试文件（${place}，本地临时文件已删除）` };
  };

  try {
    const scratch = await testDir.makeScratch();
    const file = path.join(scratch, fileName);
    await scratchFiles.writeRandomFile(file, wantedSize, signal);
    const dir = await testDir.make();
    log('info', `已生成 ${formatDiagSize(wantedSize)} 测试文件，上传到云端目录「${dir.name}」`);
    const limit = signalAfter(longestMinutes * 60_000);
    let size = wantedSize;
    try {
      const all = AbortSignal.any([signal, limit]);
      const sent = { path: file, name: fileName, dir };
      const send = () => sendUnlessSlow(needs, sent, size, all, (bytes, bps) => onProgress(bytes, size, bps));
      for (let fitting = await send(); fitting; fitting = await send()) {
        size = fitting;
        log('info', `上行较慢，测试文件改为 ${formatDiagSize(size)}`);
        await truncate(file, size);
      }
    } catch (error) {
      if (signal.aborted) throw new Error('上传测试文件被中止');
      if (limit.aborted) throw new Error(`上传测试文件超时（${longestMinutes} 分钟）`);
      throw error;
    }
    await scratchFiles.remove(scratch).catch(() => {});
    return { ...(await findSentFile(webapp, dir, size)), cleanup };
  } catch (error) {
    const removal = await cleanup();
    if (!removal.ok) log('error', removal.message);
    throw error;
  }
}

/** Gives up when it would take minutes, and answers which size would do. */
async function sendUnlessSlow(
  needs: SendNeeds,
  file: SentFile,
  size: number,
  signal: AbortSignal,
  onProgress: TellRate,
): Promise<number | undefined> {
  const end = new AbortController();
  const meter = new RateMeter(onProgress, unsentBytes);
  let before = 0;
  let fitting: number | undefined;
  let timer: NodeJS.Timeout | undefined;
  const look = () => {
    const { bytes } = meter;
    const bytesPerMs = (bytes - before) / lookMs;
    before = bytes;
    const wanted = Math.max(smallestSize, Math.round(bytesPerMs * fittingMs));
    if (size - bytes <= bytesPerMs * longestMs || wanted > size / 2) return;
    fitting = wanted;
    end.abort();
  };
  try {
    await sendFile(needs, file, AbortSignal.any([signal, end.signal]), {
      onProgress(bytes) {
        timer ??= setInterval(look, lookMs);
        meter.begin();
        meter.advance(file, bytes);
      },
    });
    return undefined;
  } catch (error) {
    if (!fitting || signal.aborted) throw error;
    return fitting;
  } finally {
    clearInterval(timer);
    meter.stop();
  }
}

async function findSentFile(webapp: Webapp, dir: CloudDir, size: number): Promise<CloudFile> {
  for await (const { FileItem_items = [] } of listCloudDir(webapp, dir)) {
    const found = FileItem_items.find(({ file_id }) => file_id);
    if (!found) continue;
    const { file_id = '', pdir_key, filename, file_size } = found;
    return {
      fileId: file_id,
      pdirKey: pdir_key || dir.dirKey,
      name: filename || fileName,
      size: file_size || size,
    };
  }
  throw new Error('上传完成后未在云端找到测试文件');
}
