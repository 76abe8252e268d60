import { localDate, localTime } from '../../../common/localTime';
import type { CleanupResult } from '../../../common/netDiag';
import {
  type CloudDir,
  clearFromBin,
  createCloudDir,
  LeftInBinError,
  listCloudDir,
  removeFromCloud,
  type Webapp,
} from '../cloud';
import { explainError } from '../explainError';
import { scratchFiles } from '../scratch';
import { findTestData } from './findTestData';
import type { TestTrace, TestTraces } from './TestTraces';

export interface TestDirNeeds {
  webapp: Webapp;
  traces: TestTraces;
}

/** A folder here and one in the drive that a test makes for itself. Whatever happens, both are taken away again. */
export class TestDir {
  private constructor(
    private readonly needs: TestDirNeeds,
    private readonly trace: TestTrace,
    /** Somebody has asked the service for the folder; the answer may have got lost. */
    private isWanted: boolean,
  ) {}

  static plan(needs: TestDirNeeds, parent: CloudDir, use: string, time: number): TestDir {
    const name = `Harbel网络诊断-${use}-${timeStamp(time)}`;
    return new TestDir(needs, { scratch: scratchFiles.newPath(), parent, name }, false);
  }

  /** Those of tests whose client was killed, or couldn't wait for their end. */
  static leftBehind(needs: TestDirNeeds): TestDir[] {
    return needs.traces.list().map(trace => new TestDir(needs, trace, true));
  }

  get name(): string {
    return this.trace.made?.name ?? this.trace.name;
  }

  /** The local folder. */
  async makeScratch(): Promise<string> {
    const { scratch } = this.trace;
    this.needs.traces.put(this.trace);
    await scratchFiles.makeDir(scratch);
    return scratch;
  }

  async make(): Promise<CloudDir> {
    const { trace } = this;
    this.needs.traces.put(trace);
    this.isWanted = true;
    trace.made = await createCloudDir(this.needs.webapp, trace.parent, trace.name);
    this.needs.traces.put(trace);
    return trace.made;
  }

  /** A folder in it, which can be removed before the rest. */
  makePart(name: string): Promise<CloudDir> {
    return createCloudDir(this.needs.webapp, this.trace.made!, name);
  }

  async removePart(part: CloudDir): Promise<void> {
    await this.removeData(part);
  }

  /** Nothing when there is no folder in the drive. */
  async remove(): Promise<CleanupResult | undefined> {
    const { trace, needs } = this;
    const scratchRemoval = scratchFiles.remove(trace.scratch).then(
      () => true,
      () => false,
    );
    try {
      const dir = trace.made ?? (this.isWanted ? await this.find() : undefined);
      const isGone = !dir || (await this.removeData(dir));
      if (await scratchRemoval) this.tryToNote(() => needs.traces.drop(trace));
      if (!isGone) return { ok: false, message: `云端测试目录「${this.name}」中有其他文件，已保留该目录` };
      return dir && { ok: true, message: `已删除云端测试目录「${this.name}」并从回收站彻底删除` };
    } catch (error) {
      const place = error instanceof LeftInBinError ? '回收站' : '全部文件';
      const message = `云端测试目录「${this.name}」清理失败：${explainError(error)}，请在「${place}」中手动删除`;
      return { ok: false, message };
    }
  }

  /** False when somebody has put anything else there: that stays. */
  private async removeData(dir: CloudDir): Promise<boolean> {
    const { trace, needs } = this;
    const { dirs, files, hasOthers } = await findTestData(needs.webapp, dir);
    trace.removed = [...(trace.removed ?? []), ...dirs];
    this.tryToNote(() => needs.traces.put(trace));
    // Not the folders of an earlier removal: if that failed, somebody may use them by now.
    await removeFromCloud(needs.webapp, { dirs, files });
    await clearFromBin(needs.webapp, { dirs: trace.removed, files });
    trace.removed = [];
    return !hasOthers;
  }

  /** On a full disk what has been made must still go. */
  private tryToNote(note: () => void): void {
    try {
      note();
    } catch {} // then the next start looks for it once more
  }

  private async find(): Promise<CloudDir | undefined> {
    const { parent, name } = this.trace;
    for await (const { DirItem_items = [] } of listCloudDir(this.needs.webapp, parent)) {
      const found = DirItem_items.find(({ dir_name }) => dir_name === name);
      if (found?.dir_key)
        return { dirKey: found.dir_key, pdirKey: parent.dirKey, ppdirKey: parent.pdirKey, name };
    }
    return undefined;
  }
}

/** YYYYMMDD-HHMMSS, in local time. */
export function timeStamp(time: number): string {
  return `${localDate(time).replaceAll('-', '')}-${localTime(time).slice(0, 8).replaceAll(':', '')}`;
}
