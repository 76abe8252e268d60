import { channels } from '../../../bridge/channels';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import type { TransferPerfReporter } from '../../telemetry/perfReporter';

const limitMs = 8000;

const isMedia = (path: string): boolean =>
  /[^/\\]\.(mp4|mov|avi|mkv|flv|wmv|rmvb|rm|ts|m4v|3gp|jpe?g|png|gif|bmp|webp|hei[cf])$/i.test(path);

/** Asks the host what a picture or film tells of itself, if it can. No upload waits long for it. */
export class MediaProbe {
  private isSupported?: Promise<boolean>;

  constructor(private readonly needs: { platform: PlatformAdapter; perf: TransferPerfReporter }) {}

  async look(path: string): Promise<Record<string, unknown>> {
    if (!isMedia(path) || !(await this.canProbe())) return {};
    const { perf, platform } = this.needs;
    const startedAt = performance.now();
    let timer: ReturnType<typeof setTimeout> | undefined;
    const limit = new Promise<undefined>(resolve => {
      timer = setTimeout(resolve, limitMs, undefined);
    });
    try {
      const info = await Promise.race([platform.ipc.invoke(channels.upload.getVideoInfo, path), limit]);
      perf.record('upload', 'mediaProbe', performance.now() - startedAt);
      return Object(info ?? {});
    } catch {
      perf.count('upload', 'mediaProbeFail');
      return {};
    } finally {
      clearTimeout(timer);
    }
  }

  private async canProbe(): Promise<boolean> {
    const { platform } = this.needs;
    if (!platform.runtime.is('desktop')) return true;
    this.isSupported ??= platform.ipc
      .invoke(channels.upload.supportsVideoInfo)
      .then(isSupported => isSupported === true);
    try {
      return await this.isSupported;
    } catch {
      this.isSupported = undefined;
      return true;
    }
  }
}
