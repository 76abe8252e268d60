import type { Clock } from './Clock';
import type { Share } from './store/ShareTable';

const minute = 60_000;
const mostWrong = 10;

/** Compares codes of shares. After ten wrong ones within a minute a share takes none, whoever asks and wherever. */
export class CodeGuard {
  private readonly wrong = new Map<string, number[]>();

  constructor(private readonly clock: Clock) {}

  check({ key, pwd }: Share, tried: string): 'right' | 'wrong' | 'too many' {
    const now = this.clock.now();
    const times = (this.wrong.get(key) ?? []).filter(time => time > now - minute && time <= now);
    if (times.length >= mostWrong) return 'too many';
    if (!pwd || tried === pwd) return 'right';
    this.wrong.set(key, [...times, now]);
    return 'wrong';
  }
}
