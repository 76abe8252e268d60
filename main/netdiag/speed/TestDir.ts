import type { CleanupResult } from '../../../common/netDiag';
import {
  type CloudDir,
  createCloudDir,
  LeftInBinError,
  listCloudDir,
  removeCloudDir,
  type Webapp,
} from '../cloud';
import { errorText } from '../errorText';

/** A folder in the drive that a test makes for itself. Whatever happens, it is taken away again. */
export class TestDir {
  /** Parts whose removal failed: they may be out of the drive, but still in the recycle bin. */
  readonly leftInBin: CloudDir[] = [];
  private made: CloudDir | undefined;

  private constructor(
    private readonly webapp: Webapp,
    private readonly parent: CloudDir,
    private readonly wantedName: string,
  ) {}

  static plan(webapp: Webapp, parent: CloudDir, use: string, time: number): TestDir {
    return new TestDir(webapp, parent, `Harbel网络诊断-${use}-${timeStamp(time)}`);
  }

  get name(): string {
    return this.made?.name ?? this.wantedName;
  }

  async make(): Promise<CloudDir> {
    this.made = await createCloudDir(this.webapp, this.parent, this.wantedName);
    return this.made;
  }

  /** Also after a failed {@link make}, whose answer may have got lost. Nothing when there is no folder. */
  async remove(): Promise<CleanupResult | undefined> {
    try {
      const dir = this.made ?? (await this.find());
      if (!dir) return undefined;
      await removeCloudDir(this.webapp, dir, this.leftInBin);
      return { ok: true, message: `已删除云端测试目录「${this.name}」并从回收站彻底删除` };
    } catch (error) {
      const place = error instanceof LeftInBinError ? '回收站' : '全部文件';
      const message = `云端测试目录「${this.name}」清理失败：${errorText(error)}，请在「${place}」中手动删除`;
      return { ok: false, message };
    }
  }

  private async find(): Promise<CloudDir | undefined> {
    const { dirKey, pdirKey } = this.parent;
    for await (const { DirItem_items = [] } of listCloudDir(this.webapp, this.parent)) {
      const found = DirItem_items.find(({ dir_name }) => dir_name === this.wantedName);
      if (found?.dir_key)
        return { dirKey: found.dir_key, pdirKey: dirKey, ppdirKey: pdirKey, name: this.wantedName };
    }
    return undefined;
  }
}

/** YYYYMMDD-HHMMSS, in local time. */
export function timeStamp(time: number): string {
  const date = new Date(time);
  const two = (value: number) => String(value).padStart(2, '0');
  const day = [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(two).join('');
  return `${day}-${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join('')}`;
}
