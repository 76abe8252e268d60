import { randomInt } from 'node:crypto';
import type { Clock } from '../Clock';
import { Refusal } from '../refusal';
import { digestOf, isSame, newKey } from '../store/secrets';

const goodFor = 10 * 60_000;
const mostWrong = 5;

export interface Receiver {
  uid: number;
  kind: 'phone' | 'mail';
  /** The number or address. */
  id: string;
}

/**
 * The codes that people get on their phone or by mail. Whoever has typed one gets a signature, which proves that for ten
 * minutes, once. None of them outlives the cloud.
 */
export class VerifyCodes {
  private readonly sent = new Map<string, { digest: string; until: number; wrong: number }>();
  private readonly signatures = new Map<string, { receiver: string; until: number }>();

  constructor(private readonly clock: Clock) {}

  /** In the place of the one before. */
  make(to: Receiver): string {
    this.dropExpired();
    const code = String(randomInt(1e6)).padStart(6, '0');
    this.sent.set(nameOf(to), { digest: digestOf(code), until: this.clock.now() + goodFor, wrong: 0 });
    return code;
  }

  /** Answers a signature. The code itself stays good. */
  check(to: Receiver, code: string): string {
    const sent = this.sent.get(nameOf(to));
    if (!sent || sent.until <= this.clock.now() || sent.wrong >= mostWrong) throw new Refusal(25721);
    if (!isSame(digestOf(code), sent.digest)) {
      sent.wrong++;
      throw new Refusal(25721);
    }
    const signature = newKey();
    this.signatures.set(digestOf(signature), {
      receiver: nameOf(to),
      until: this.clock.now() + goodFor,
    });
    return signature;
  }

  /** The code is used up. */
  take(to: Receiver, code: string): void {
    this.check(to, code);
    this.forget(to);
  }

  /** It is used up, and the code with it. */
  takeSignature(to: Receiver, signature: string): void {
    const found = this.signatures.get(digestOf(signature));
    if (found?.receiver !== nameOf(to) || found.until <= this.clock.now()) throw new Refusal(25721);
    this.forget(to);
  }

  private forget(to: Receiver): void {
    this.sent.delete(nameOf(to));
    for (const [digest, { receiver }] of this.signatures) {
      if (receiver === nameOf(to)) this.signatures.delete(digest);
    }
  }

  private dropExpired(): void {
    const now = this.clock.now();
    for (const kept of [this.sent, this.signatures]) {
      for (const [name, { until }] of kept) if (until <= now) kept.delete(name);
    }
  }
}

const nameOf = ({ uid, kind, id }: Receiver) => `${uid} ${kind} ${id}`;
