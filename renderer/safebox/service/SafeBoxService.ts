import { createServiceToken } from '../../foundation/container/ServiceContainer';
import type { PlatformAdapter } from '../../foundation/platform/PlatformAdapter';
import type { AppStore } from '../../foundation/store/appState';
import type { DriveItem, SafeBoxApi } from '../api/SafeBoxApi';
import type { SafeStrategy } from '../records';
import { safeBoxActions } from '../safeBoxSlice';
import { SafeBoxChanges } from './SafeBoxChanges';
import { SafeBoxFiles } from './SafeBoxFiles';
import { SafeBoxFolder } from './SafeBoxFolder';
import { SafeBoxPasswords } from './SafeBoxPasswords';
import { SafeBoxStatus } from './SafeBoxStatus';
import { SafeToken } from './SafeToken';

export interface SafeBoxServiceNeeds {
  api: SafeBoxApi;
  store: Pick<AppStore, 'dispatch' | 'getState'>;
  nativeOpen: PlatformAdapter['nativeOpen'];
  getUid(): Promise<string | undefined>;
  /** Ends what would miss them in the drive. */
  prepareMoveIn(items: readonly DriveItem[]): Promise<PreparedMove>;
  /** Other devices may have moved these in. */
  onBoxListed(keys: string[]): void;
  /** The account may have more room now. */
  onErased(): void;
  onClosed(): void;
}

export interface PreparedMove {
  /** Whether the service has moved the items. Fails when that can't be told. */
  isDone(): Promise<boolean>;
  /** To be called when the items have left the drive. When they only may have, open documents can still be saved. */
  follow(isCertain?: boolean): void;
}

export const safeBoxServiceToken = createServiceToken<SafeBoxService>('SafeBoxService');

/**
 * The safe box of the account. Each window has its own, and opens it for itself. Screens see it in the store's `safeBox`
 * slice, where nothing of its content is left once it is closed.
 */
export class SafeBoxService {
  readonly status: SafeBoxStatus;
  readonly passwords: SafeBoxPasswords;
  readonly folder: SafeBoxFolder;
  readonly files: SafeBoxFiles;
  readonly changes: SafeBoxChanges;
  readonly token: SafeToken;
  private readonly store: SafeBoxServiceNeeds['store'];
  private isOver = false;

  constructor(private readonly needs: SafeBoxServiceNeeds) {
    const { store } = needs;
    // What is answered after the account has signed out belongs to nobody.
    const dispatch: AppStore['dispatch'] = action => (this.isOver ? action : store.dispatch(action));
    this.store = { dispatch, getState: store.getState };
    this.token = new SafeToken({ store: this.store, onRunOut: this.close });
    const common = { ...needs, store: this.store, token: this.token };
    this.status = new SafeBoxStatus(common);
    this.passwords = new SafeBoxPasswords(common);
    this.folder = new SafeBoxFolder(common);
    this.files = new SafeBoxFiles(common);
    this.changes = new SafeBoxChanges({ ...common, status: this.status, folder: this.folder });
  }

  unlock = async (password: string): Promise<void> => {
    const safeToken = await this.passwords.unlock(password);
    this.store.dispatch(safeBoxActions.setSafeToken(safeToken));
  };

  /** Afterwards the box is open. */
  setUp = async (password: string, strategy?: SafeStrategy): Promise<void> => {
    try {
      const { safeToken, ...keys } = await this.passwords.set(password, strategy);
      if (keys.dirKey && keys.pdirKey) {
        this.store.dispatch(safeBoxActions.setSafeBoxDirKeys(keys));
        this.status.set('ready');
      }
      // The answer may say no more than that it is done.
      else await this.status.check();
      this.store.dispatch(safeBoxActions.setSafeToken(safeToken || (await this.passwords.unlock(password))));
    } catch (error) {
      // It may have been done all the same, and only the answer got lost.
      if ((await this.status.check().catch(() => {})) !== 'ready') throw error;
      await this.unlock(password);
    }
  };

  lock = async (): Promise<void> => {
    this.close();
    this.store.dispatch(safeBoxActions.reset());
  };

  dispose(): void {
    this.close();
    this.isOver = true;
  }

  /** The one way in which the box closes. Uploads that are under way go on with the token that they were given. */
  private readonly close = (): void => {
    this.folder.forget();
    this.files.closeAll();
    this.store.dispatch(safeBoxActions.closed());
    this.needs.onClosed();
  };
}
