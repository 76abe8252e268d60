import type { Clock } from './Clock';
import type { Share, ShareTable } from './store/ShareTable';

const minute = 60_000;
const mostWrong = 10;

/** People read a code aloud, or type it on a telephone: only where both kinds of letters occur do they differ. */
const isSameInCapitals = (tried: string, pwd: string) =>
  pwd === pwd.toUpperCase() && tried.toUpperCase() === pwd;

/** Compares codes of shares. After ten wrong ones within a minute a share takes none, whoever asks and wherever. */
export class CodeGuard {
  private readonly wrong = new Map<string, number[]>();

  constructor(
    private readonly clock: Clock,
    private readonly shares: ShareTable,
  ) {}

  check(share: Share, tried: string): 'right' | 'wrong' | 'too many' {
    const { key, pwd } = share;
    const now = this.clock.now();
    const times = (this.wrong.get(key) ?? []).filter(time => time > now - minute && time <= now);
    if (times.length >= mostWrong) return 'too many';
    if (!pwd || tried === pwd || isSameInCapitals(tried, pwd)) return 'right';
    // Old links and clients in the middle of a download come with a code of before, which is no guess.
    if (!this.shares.hadPwd(share, tried)) this.wrong.set(key, [...times, now]);
    return 'wrong';
  }
}
