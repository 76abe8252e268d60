import type { Config } from '../../common/config';
import { isWithinDomain } from '../../common/hosts';
import { privatePictureMark } from '../../common/privatePicture';
import type { Stop } from '../../shell/signal';
import type { Headers, ShellSession, WebRequest, WebResponse } from '../../shell/types';
import { createMainLogger } from '../log/logger';
import type { PictureStore } from './PictureStore';

const log = createMainLogger('main');

const cacheHeaders = ['cache-control', 'pragma', 'expires'];
/** True of one answer only: the body is kept unpacked, and cookies belong to whoever was signed in. */
const passingHeaders = ['content-encoding', 'content-length', 'transfer-encoding', 'set-cookie'];
const loggedRewrites = 3;

/**
 * Preview pictures never change, but their servers forbid to keep them. Here they get headers that let the browser
 * keep them in memory, and a place on the disk, from where they are answered after a restart.
 */
export class PictureCaching {
  private readonly rewrites = new Map<string, number>();

  constructor(
    private readonly needs: {
      store: PictureStore;
      config: Pick<Config, 'siteAddress' | 'previewPictureHosts' | 'previewPictureAddresses'>;
    },
  ) {}

  install(session: ShellSession): Stop {
    const { store, config } = this.needs;
    return session.hook({
      addresses: config.previewPictureAddresses,
      answer: async request => {
        if (!this.mayKeep(request)) return undefined;
        const kept = await store.get(request.url);
        return kept && { status: 200, ...kept };
      },
      requestHeaders: ({ url }) =>
        this.isPreviewPictureHost(url) ? { referer: `${config.siteAddress}/` } : undefined,
      responseHeaders: async response => {
        const headers = this.rewritePictureCacheHeaders(response);
        if (headers) await this.keep(response, headers);
        return headers;
      },
    });
  }

  /** Some of them may be private now. Nobody knows which: their addresses don't tell. */
  async forgetAll(session: ShellSession): Promise<void> {
    await Promise.all([this.needs.store.clear(), session.clearCache()]);
  }

  isPreviewPictureHost(url: string): boolean {
    if (!URL.canParse(url)) return false;
    const { hostname } = new URL(url);
    return this.needs.config.previewPictureHosts.some(host => isWithinDomain(hostname, host));
  }

  /** Answers nothing for a response that keeps its own headers. */
  rewritePictureCacheHeaders({ request, status, headers }: WebResponse): Headers | undefined {
    if (status !== 200 || !this.mayKeep(request)) return undefined;
    this.logRewrite(new URL(request.url).hostname);
    return { ...without(cacheHeaders, headers), 'cache-control': 'public, max-age=2592000, immutable' };
  }

  private mayKeep({ method, url, fragment }: WebRequest): boolean {
    return (
      method.toUpperCase() === 'GET' && this.isPreviewPictureHost(url) && fragment !== privatePictureMark
    );
  }

  private async keep(response: WebResponse, headers: Headers): Promise<void> {
    try {
      const body = await response.body();
      // The page needn't wait for the disk.
      this.needs.store
        .save(response.request.url, { headers: without(passingHeaders, headers), body })
        .catch(error => log.warn('[picCache] 图片无法保存:', error));
    } catch (error) {
      log.warn('[picCache] 图片无法读取:', error);
    }
  }

  private logRewrite(host: string): void {
    const times = this.rewrites.get(host) ?? 0;
    if (times < loggedRewrites) log.info(`[picCache] 长缓存头已改写: ${host}`);
    this.rewrites.set(host, times + 1);
  }
}

function without(names: readonly string[], headers: Headers): Headers {
  return Object.fromEntries(Object.entries(headers).filter(([name]) => !names.includes(name)));
}
