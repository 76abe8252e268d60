import path from 'node:path';
import { type CleanupResult, formatDiagSize } from '../../../common/netDiag';
import { type CloudDir, listCloudDir, type Webapp } from '../cloud';
import type { DiagLog } from '../DiagLog';
import { scratchFiles } from '../scratch';
import type { CloudFile } from './findDownloadCandidates';
import { type SendNeeds, sendFile } from './sendFile';
import { TestDir, type TestDirNeeds } from './TestDir';

const fileName = 'download-speed-test.bin';
const longestMinutes = 5;

interface GeneratedFile extends CloudFile {
  cleanup(): Promise<CleanupResult>;
}

/** A file in the drive that is large enough to be measured. Whoever gets it has to clean up. */
export async function generateDownloadTestFile(
  needs: SendNeeds & TestDirNeeds & { log: DiagLog; signal: AbortSignal },
  mainDir: CloudDir,
  size: number,
  onProgress: (bytes: number) => void,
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
    await scratchFiles.writeRandomFile(file, size, signal);
    const dir = await testDir.make();
    log('info', `已生成 ${formatDiagSize(size)} 测试文件，上传到云端目录「${dir.name}」`);
    const limit = AbortSignal.timeout(longestMinutes * 60_000);
    try {
      const all = AbortSignal.any([signal, limit]);
      await sendFile(needs, { path: file, name: fileName, dir }, all, { onProgress });
    } catch (error) {
      if (signal.aborted) throw new Error('上传测试文件被中止');
      if (limit.aborted) throw new Error(`上传测试文件超时（${longestMinutes} 分钟）`);
      throw error;
    }
    onProgress(size);
    await scratchFiles.remove(scratch).catch(() => {});
    return { ...(await findSentFile(webapp, dir, size)), cleanup };
  } catch (error) {
    const removal = await cleanup();
    if (!removal.ok) log('error', removal.message);
    throw error;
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
