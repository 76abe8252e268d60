import type { DiskItem } from '../../../common/diskItem';
import { SafeBoxTokenExpiredError } from '../../foundation/errors';
import { failureText } from '../../foundation/network/failureText';
import type { AppStore } from '../../foundation/store/appState';
import type { SafeBoxListPage } from '../api/mapSafeBox';
import type { SafeBoxApi, SafeBoxPlace } from '../api/SafeBoxApi';
import { safeBoxActions } from '../safeBoxSlice';
import type { SafeBoxServiceNeeds } from './SafeBoxService';
import type { SafeToken } from './SafeToken';
import { failingWith } from './safeBoxFailures';

interface FolderNeeds extends Pick<SafeBoxServiceNeeds, 'onBoxListed'> {
  api: SafeBoxApi;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
  token: SafeToken;
}

/** The folder of the box that is open on the screen. */
export class SafeBoxFolder {
  /** Raised by each new listing, when it replaces the list, and when the box closes: earlier answers come too late. */
  private turn = 0;
  /** What fills the list right now. */
  private filling: Promise<void> = Promise.resolve();

  constructor(private readonly needs: FolderNeeds) {}

  /** Where its files lie. */
  get place(): SafeBoxPlace {
    const { currentDirKey } = this.state;
    return { pdirKey: currentDirKey, ppdirKey: this.above(currentDirKey) };
  }

  /** Opens a folder. The one that is open already is listed anew, with the pages that it shows. */
  load = (dirKey: string): Promise<void> =>
    this.fill(++this.turn, async turn => {
      const listing = await this.fetch(dirKey, turn);
      if (turn === this.turn) this.show(dirKey, listing);
    });

  loadMore = async (): Promise<void> => {
    const { currentDirKey, finishFlag, loading } = this.state;
    // On a locked box this fails even when there is nothing left to load.
    if (!this.needs.token.held || finishFlag || loading) return;
    await this.fill(this.turn, async turn => {
      const page = await this.fetchPage(currentDirKey, this.state.items.length);
      if (turn !== this.turn) return;
      const { items, finishFlag } = behind(this.state.items, page);
      this.needs.store.dispatch(safeBoxActions.listMoreFulfilled({ items, finishFlag }));
    });
  };

  /** Shows what has changed in a folder if it is still open. The list stays as it is until then, or when it fails. */
  reload = async (dirKey: string): Promise<void> => {
    let filling: Promise<void>;
    do {
      filling = this.filling;
      await filling;
      // Another folder may have been clicked meanwhile.
    } while (filling !== this.filling);
    if (!dirKey || dirKey !== this.state.currentDirKey) return;
    const turn = ++this.turn;
    const listing = await this.fetch(dirKey, turn);
    if (turn === this.turn) this.show(dirKey, listing);
  };

  /** For choosing a folder; the screen stays as it is. */
  listSubDirs = async (dirKey: string, pdirKey: string): Promise<DiskItem[]> => {
    const dirs: DiskItem[] = [];
    for (let isLast = false; !isLast; ) {
      const folder = { dirKey, pdirKey, start: dirs.length };
      const page = await this.needs.token
        .ask(token => this.needs.api.listDir(token, folder))
        .catch(failingWith('list_subdirs_failed', '加载子目录失败'));
      const { items, finishFlag } = behind(dirs, page);
      dirs.push(...items.filter(({ isDir }) => isDir));
      // Files come last.
      isLast = finishFlag || !items.at(-1)!.isDir;
    }
    return dirs;
  };

  /** Whether any of these is still in the folder, by the service's word. */
  hasAny = async (dirKey: string, items: readonly Pick<DiskItem, 'key'>[]): Promise<boolean> => {
    const keys = new Set(items.map(({ key }) => key));
    return (await this.find(dirKey, ({ key }) => keys.has(key))) !== undefined;
  };

  /** The first of its entries that is so, as the service has it now. Nothing is shown of it. */
  find = async (dirKey: string, isWanted: (item: DiskItem) => boolean): Promise<DiskItem | undefined> => {
    const seen: DiskItem[] = [];
    for (let isLast = false; !isLast; ) {
      const { items, finishFlag } = behind(seen, await this.fetchPage(dirKey, seen.length));
      const found = items.find(isWanted);
      if (found) return found;
      seen.push(...items);
      isLast = finishFlag;
    }
    return undefined;
  };

  forget(): void {
    this.turn++;
  }

  private get state() {
    return this.needs.store.getState().safeBox;
  }

  /** As far as it is known: people mostly enter a folder from the one above. */
  private above(dirKey: string): string {
    const { currentDirKey, currentPpdirKey, safeBoxDirKey, safeBoxPdirKey } = this.state;
    if (dirKey === safeBoxDirKey) return safeBoxPdirKey;
    return dirKey === currentDirKey ? currentPpdirKey : currentDirKey || safeBoxPdirKey;
  }

  private nameOf(dirKey: string): string {
    const { currentDirKey, currentDirName, items } = this.state;
    if (dirKey === currentDirKey) return currentDirName;
    return items.find(({ key }) => key === dirKey)?.name ?? '';
  }

  private async fill(turn: number, work: (turn: number) => Promise<void>): Promise<void> {
    const { dispatch } = this.needs.store;
    dispatch(safeBoxActions.listStarted());
    const filled = work(turn);
    this.filling = filled.catch(() => {});
    try {
      await filled;
    } catch (error) {
      const isLate = turn !== this.turn;
      if (!isLate) dispatch(safeBoxActions.listRejected(failureText(error)));
      if (!isLate || error instanceof SafeBoxTokenExpiredError) throw error;
    }
  }

  private async fetch(dirKey: string, turn: number): Promise<SafeBoxListPage> {
    const listing = await this.fetchPage(dirKey, 0);
    const shown = () => (dirKey === this.state.currentDirKey ? this.state.items.length : 0);
    while (turn === this.turn && !listing.finishFlag && listing.items.length < shown()) {
      const page = await this.fetchPage(dirKey, listing.items.length);
      const { items, finishFlag } = behind(listing.items, page);
      listing.items.push(...items);
      listing.finishFlag = finishFlag;
    }
    return listing;
  }

  private async fetchPage(dirKey: string, start: number): Promise<SafeBoxListPage> {
    const folder = { dirKey, dirName: this.nameOf(dirKey), pdirKey: this.above(dirKey), start };
    const page = await this.needs.token.ask(token => this.needs.api.listDir(token, folder));
    this.needs.onBoxListed(page.items.map(({ key }) => key));
    return page;
  }

  private show(dirKey: string, { pdirKey: ppdirKey, ...listing }: SafeBoxListPage): void {
    // A further page of the old list may be on its way.
    this.turn++;
    const folder = { dirKey, dirName: this.nameOf(dirKey), ppdirKey };
    this.needs.store.dispatch(safeBoxActions.listFulfilled({ ...listing, ...folder }));
  }
}

/** What a further page adds. One that adds nothing is the last. */
function behind(shown: readonly DiskItem[], page: SafeBoxListPage) {
  const keys = new Set(shown.map(({ key }) => key));
  const items = page.items.filter(({ key }) => !keys.has(key));
  return { items, finishFlag: page.finishFlag || !items.length };
}
