import { pathToFileURL } from 'node:url';
import { withoutQuery } from './withoutQuery';

export type PageName = 'login' | 'tab-bar' | 'index' | 'settings' | 'notification' | 'network-diag';

/** Where the application's own pages lie: in its pages folder, or on a development server. */
export class PageAddresses {
  readonly fromServer: boolean;
  private readonly base: string;

  constructor(folder: string, server: string | undefined) {
    this.fromServer = server !== undefined;
    this.base = server?.replace(/\/$/, '') ?? pathToFileURL(folder).href;
  }

  of(page: PageName, query: Record<string, string> = {}): string {
    const url = new URL(`${this.base}/${page}.html`);
    for (const [name, value] of Object.entries(query)) url.searchParams.set(name, value);
    return url.href;
  }

  get mainTab(): string {
    return `${this.of('index')}#/`;
  }

  /** Whatever its route. */
  isMainPage(url: string): boolean {
    return URL.canParse(url) && new URL(withoutQuery(url)).href === this.of('index');
  }

  isOwn(url: string): boolean {
    return URL.canParse(url) && new URL(url).href.startsWith(`${this.base}/`);
  }
}
