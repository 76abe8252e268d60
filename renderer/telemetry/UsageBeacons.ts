import type { CredentialRecord } from '../../common/credential';
import { localDate, localTime } from '../../common/localTime';
import type { UsageDetails, UsageEventName } from '../../common/telemetry/usageEvents';
import { loginProviderOf } from '../foundation/account/sessionCredential';

export interface Account {
  uin: string;
  uin_type: 'yelk' | 'tolvo' | 'tolvo_openid';
}

interface Needs {
  address: string;
  channel: string;
  appId: number;
  appVersion: string;
  /** Of the page's state: empty while nobody is signed in. */
  currentAccount(): Account;
  getCredential(): Promise<CredentialRecord | null>;
  read(key: string): string | undefined;
  write(key: string, text: string): void;
  send(addresses: string[]): void;
  /** Arrives although the page goes. */
  sendLeaving(address: string): void;
}

interface Noted {
  name: UsageEventName;
  details: UsageDetails;
  time: Date;
  account: Account;
}

const accountKey = 'zumo_uin_cache';
const deviceKey = 'browserStr';
/** The collector takes a hundred in a second. */
const mostInTurn = 10;
const pauseMs = 100;

/** Counts what people do. An event is only noted when it happens; what it takes to send it waits for a quiet moment. */
export class UsageBeacons {
  private readonly waiting: Noted[] = [];
  private isSending = false;
  private deviceId?: string;
  /** The account last seen. */
  private known?: Account;
  /** Of whoever is signed in, which the page's state knows a little later. */
  private credential: CredentialRecord | null = null;

  constructor(private readonly needs: Needs) {}

  add(name: UsageEventName, details: UsageDetails = {}): void {
    this.waiting.push({ name, details, time: new Date(), account: this.needs.currentAccount() });
    if (this.isSending) return;
    this.isSending = true;
    requestIdleCallback(() => void this.sendSome(), { timeout: 1000 });
  }

  /** The page goes. */
  sendAll(): void {
    for (const noted of this.waiting.splice(0)) this.needs.sendLeaving(this.addressOf(noted));
  }

  private async sendSome(): Promise<void> {
    this.credential = await this.needs.getCredential().catch(() => null);
    this.needs.send(this.waiting.splice(0, mostInTurn).map(noted => this.addressOf(noted)));
    if (this.waiting.length) setTimeout(() => void this.sendSome(), pauseMs);
    else this.isSending = false;
  }

  private addressOf({ name, details, time, account }: Noted): string {
    const { address, channel, appId, appVersion } = this.needs;
    const { uin, uin_type } = this.remembered(account);
    const { uid, harbelZtOpenid, harbelYelkOpenid } = this.credential ?? {};
    const openid = uin === uid ? harbelZtOpenid || harbelYelkOpenid || '' : '';
    const fields = {
      attaid: channel,
      uin,
      event_begin_time: formatBeaconTime(time),
      token: uin,
      event_id: name,
      app_version: appVersion,
      common_ext: JSON.stringify({
        user_mac: this.device(),
        uin_type,
        appid: appId,
        version: appVersion || undefined,
        ...details,
      }),
      event_ext: JSON.stringify({ openid: openid || undefined }),
      openid,
    };
    return `${address}?${new URLSearchParams(Object.entries(fields).filter(([, value]) => value))}`;
  }

  /** While nobody is signed in, the last account counts. */
  private remembered(account: Account): Account {
    if (!account.uin && this.credential) {
      const uin_type = loginProviderOf(this.credential, null) ?? account.uin_type;
      return { uin: this.credential.uid, uin_type };
    }
    if (!account.uin) return (this.known ??= this.readAccount()) ?? account;
    if (account.uin !== this.known?.uin) this.needs.write(accountKey, JSON.stringify(account));
    this.known = account;
    return account;
  }

  private readAccount(): Account | undefined {
    try {
      const stored = JSON.parse(this.needs.read(accountKey) ?? '');
      return stored?.uin ? stored : undefined;
    } catch {
      return undefined;
    }
  }

  private device(): string {
    if (this.deviceId) return this.deviceId;
    const stored = this.needs.read(deviceKey);
    this.deviceId = stored || Array.from({ length: 5 }, () => Math.random().toString(36).slice(2)).join('');
    if (!stored) this.needs.write(deviceKey, this.deviceId);
    return this.deviceId;
  }
}

/** The local time, as in "2026-01-31 09:05:00". */
export const formatBeaconTime = (time: Date): string => `${localDate(time)} ${localTime(time).slice(0, 8)}`;
