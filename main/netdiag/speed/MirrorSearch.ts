import { signalAfter } from '../../../common/limit';
import { explainError } from '../explainError';
import { openDownloadStream } from './measureStreams';
import type { SpeedTestNeeds } from './SpeedTestNeeds';

const limitMs = 4000;

/** Goes through the list of public files once, from one that answers to the next. */
export class MirrorSearch {
  /** Nothing when the list is over. */
  found: { url: string; size: number } | undefined;
  private readonly left: string[];

  constructor(private readonly needs: SpeedTestNeeds) {
    this.left = [...needs.config.netdiag.mirrors];
  }

  async next(): Promise<void> {
    this.found = undefined;
    for (let url = this.left.shift(); url; url = this.left.shift()) {
      const { hostname } = new URL(url);
      try {
        this.found = { url, size: await this.sizeOf(url) };
        this.needs.log('info', `国内 CDN 资源：${hostname}`);
        return;
      } catch (error) {
        this.needs.log('warn', `资源不可用：${hostname}（${explainError(error)}）`);
      }
    }
  }

  /** Fails where the file can't be read in parts. */
  private async sizeOf(url: string): Promise<number> {
    const { session, signal } = this.needs;
    const end = new AbortController();
    let status = 0;
    let size = 0;
    const onHead = (answered: number, headers: Record<string, string>) => {
      status = answered;
      size = answered === 206 ? Number(/\/(\d+)$/.exec(headers['content-range'] ?? '')?.[1] ?? 0) : 0;
      end.abort();
    };
    const limit = signalAfter(limitMs);
    const all = AbortSignal.any([signal, end.signal, limit]);
    await openDownloadStream(session, { url, range: [0, 0] }, { signal: all, onHead }).catch(error => {
      if (!end.signal.aborted) throw limit.aborted ? new Error('超时') : error;
    });
    if (!size) throw new Error(`HTTP ${status}`);
    return size;
  }
}
