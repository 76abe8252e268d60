import {
  readPersistedString,
  removePersistedString,
  writePersistedString,
} from '../../foundation/platform/persistedString';

/** What stands in a link after its question mark. */
export type LinkParams = Record<string, string>;

interface DownloadLinksNeeds {
  download(link: LinkParams): Promise<void>;
  /** Tells that a link isn't what it should be. */
  refuse(): void;
  /** Whether the user wants to go on with the account that the link was made for. */
  askToSwitch(uin: string): Promise<boolean>;
  signOut(): Promise<void>;
}

const pendingKey = 'deeplink.pendingDownload';

/** Links wait here until somebody is signed in. Then they are followed one after the other. */
export class DownloadLinks {
  private readonly waiting: LinkParams[] = [];
  private account?: string;
  private isDraining = false;

  constructor(private readonly needs: DownloadLinksNeeds) {}

  add(link: LinkParams): void {
    this.waiting.push(link);
    void this.drain();
  }

  setAccount(account: string | undefined): void {
    this.account = account;
    void this.drain();
  }

  private async drain(): Promise<void> {
    if (this.isDraining || this.account === undefined) return;
    this.isDraining = true;
    try {
      // The page of the last account has left the link that belongs to this one.
      const pending = takePending();
      if (pending) this.waiting.unshift(pending);
      while (this.account !== undefined && this.waiting.length)
        await this.follow(this.waiting.shift()!, this.account);
    } finally {
      this.isDraining = false;
    }
  }

  private async follow(link: LinkParams, account: string): Promise<void> {
    const { download, refuse, askToSwitch, signOut } = this.needs;
    // Any other text would speak to people in the client's own question, beside a button that signs them out.
    if (link.uin && !/^\d+$/.test(link.uin)) return refuse();
    if (!link.uin || link.uin === account) return download(link);
    if (!(await askToSwitch(link.uin))) return;
    writePersistedString(pendingKey, JSON.stringify(link));
    // Signing out ends this page. That of the next account follows the stored link.
    this.account = undefined;
    await signOut();
  }
}

function takePending(): LinkParams | undefined {
  const text = readPersistedString(pendingKey);
  if (!text) return undefined;
  removePersistedString(pendingKey);
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
