import { createMainLogger } from '../../log/logger';

const log = createMainLogger('upload-handler');
const quietMs = 500;

/** Notes, when no more starts come, how many files were hashed and how many had to be sent. */
export class UploadStatistics {
  private hashed = 0;
  private sent = 0;
  private timer?: NodeJS.Timeout;

  countHashed(): void {
    this.hashed++;
    this.noteSoon();
  }

  countSent(): void {
    this.sent++;
    this.noteSoon();
  }

  private noteSoon(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.note(), quietMs).unref();
  }

  private note(): void {
    const { hashed, sent } = this;
    const allThere =
      hashed && !sent ? ' ← 全部秒传命中：无字节传输，故无进度帧（任务 SHA 完即完成消失）' : '';
    log.info(
      `[upload-stat] sha=${hashed} realUpload=${sent} instantHit=${Math.max(0, hashed - sent)}${allThere}`,
    );
    this.hashed = 0;
    this.sent = 0;
  }
}
