import { channels } from '../../bridge/channels';
import type { Config } from '../../common/config';
import type { Language } from '../../common/settings';
import type { Shell, ShellPage } from '../../shell/types';
import type { BridgeRegistry } from '../bridge/registry';
import type { DownloadService } from '../transfer/download/DownloadService';
import type { TransferMembership } from '../transfer/TransferMembership';
import { EditPages } from './EditPages';
import type { AccountEdits, EditStorage } from './EditStorage';
import { NativeOpenManager } from './NativeOpenManager';
import { FileWatcher } from './programs/FileWatcher';
import { OpenHelper } from './programs/OpenHelper';
import { ProcessDetector } from './programs/ProcessDetector';

export interface NativeEditNeeds {
  config: Pick<Config, 'editWatch'>;
  storage: EditStorage;
  shell: Shell;
  registry: BridgeRegistry;
  pages: { isMainPage(url: string): boolean };
  credentials: { loadCredential(): { uid: string; savedAt: number } | null };
  engines: { getDownloadService(): DownloadService };
  membership: TransferMembership;
  recovery: { isBusinessOwner(page: ShellPage): boolean };
  language(): Language;
}

/** What one account has open in local applications, and the pages that hear of it. */
export class NativeEditContext {
  readonly edits: AccountEdits;
  readonly pages: EditPages;
  /** Missing while nothing was opened. */
  manager: NativeOpenManager | undefined;

  constructor(
    readonly uid: string,
    private readonly needs: NativeEditNeeds & {
      isLivePage(page: ShellPage): boolean;
      /** False once another account has taken over, or none. */
      isCurrent(context: NativeEditContext): boolean;
    },
  ) {
    const { storage, shell, recovery, isLivePage } = needs;
    this.edits = storage.of(uid);
    this.pages = new EditPages({
      isLive: isLivePage,
      isBusinessOwner: page => recovery.isBusinessOwner(page),
      allPages: () => shell.app.pages(),
    });
  }

  ensureManager(): NativeOpenManager {
    const { config, storage, shell, registry, engines, membership, language } = this.needs;
    const { desktop, dialogs } = shell;
    this.manager ??= new NativeOpenManager({
      storage,
      edits: this.edits,
      engines,
      membership,
      openHelper: new OpenHelper({ desktop, dialogs, language }),
      fileWatcher: new FileWatcher(new ProcessDetector(), config.editWatch),
      onStatus: status => {
        const page = this.pageFor(status.fileId);
        if (page) registry.push(page, channels.nativeOpen.status, status);
      },
      onFileChanged: change => {
        const page = this.pageFor(change.fileId);
        if (!page) return;
        storage.folders.rememberEditPath(change.backupPath);
        registry.push(page, channels.nativeOpen.fileChanged, change);
      },
    });
    return this.manager;
  }

  dispose(): void {
    this.manager?.dispose();
  }

  private pageFor(fileId: string): ShellPage | undefined {
    return this.needs.isCurrent(this) ? this.pages.routeNativeOpenPush(fileId) : undefined;
  }
}
