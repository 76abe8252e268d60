import type { ShellPage } from '../../shell/types';

interface EditPagesNeeds {
  /** It is there and shows the main page. */
  isLive(page: ShellPage): boolean;
  /** Its transfer lists are those that are kept. */
  isBusinessOwner(page: ShellPage): boolean;
  allPages(): ShellPage[];
}

/** Which page works on which cloud file: only one does. */
export class EditPages {
  private readonly senders = new Map<string, ShellPage>();
  /** In the order in which they came. */
  private readonly activeRenderers = new Set<ShellPage>();

  constructor(private readonly needs: EditPagesNeeds) {}

  register(page: ShellPage): void {
    this.activeRenderers.add(page);
    this.dropGone();
  }

  bind(fileId: string, page: ShellPage): void {
    this.senders.set(fileId, page);
  }

  owns(page: ShellPage, fileId: string): boolean {
    return this.boundTo(fileId) === page;
  }

  /** No other page works on it. */
  isFreeFor(page: ShellPage, fileId: string): boolean {
    return (this.boundTo(fileId) ?? page) === page;
  }

  /** The page that hears of a file from now on, if there is one. */
  routeNativeOpenPush(fileId: string): ShellPage | undefined {
    this.dropGone();
    const page =
      this.boundTo(fileId) ??
      this.choose([...this.activeRenderers]) ??
      this.choose(this.needs.allPages().filter(each => this.needs.isLive(each)));
    if (page) this.bind(fileId, page);
    return page;
  }

  private boundTo(fileId: string): ShellPage | undefined {
    const page = this.senders.get(fileId);
    return page && this.needs.isLive(page) ? page : undefined;
  }

  private choose(pages: ShellPage[]): ShellPage | undefined {
    return pages.find(page => this.needs.isBusinessOwner(page)) ?? pages[0];
  }

  private dropGone(): void {
    for (const page of this.activeRenderers) if (!this.needs.isLive(page)) this.activeRenderers.delete(page);
  }
}
