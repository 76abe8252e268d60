import { pauseAfter } from '../pauseAfter';
import { troubleOf } from './answers';
import { bytesOf, cutAfter, halfWay, type Range, shareOut } from './ranges';
import type { SessionRequests } from './SessionRequests';

export interface Source {
  url: string;
  /** The same by the server's address, where that is known. */
  directUrl?: string;
  cookie?: string;
}

interface Connection {
  /** The next byte that it takes; `end` comes closer when another connection takes over a part. */
  next: number;
  end: number;
  requestedEnd: number;
  request?: number;
  isDirect: boolean;
  /** Its present request has brought bytes. */
  receives: boolean;
  /** In a row, without a new byte. */
  losses: number;
  /** How many of the losses were wrong answers. */
  rejections: number;
  retry?: NodeJS.Timeout;
}

/** So many retries and the pauses before them take 15 seconds: trouble of ten seconds ends no transfer. */
const mostRejectedRetries = 5;

const stripeBytes = 16 * 2 ** 20;
const soonMs = 60_000;

/**
 * Fetches what is missing of one file, over several connections. A file that will be here soon comes in stripes, one
 * after the other, so that whoever reads it meanwhile can follow. Of one that takes longer, each connection asks for
 * all of its share at once, since links die.
 */
export class Transfer {
  private readonly connections = new Set<Connection>();
  /** In their order. */
  private gaps: Range[];
  private inStripes: boolean;
  private startedAt = 0;
  private received = 0;
  /** As many connections as the server has shown to bear. */
  private bearable = Number.POSITIVE_INFINITY;
  private isDirect: boolean;
  private refusal?: { code: number; message: string };
  private isBroken = false;

  constructor(
    private readonly needs: {
      source: Source;
      requests: SessionRequests;
      blockSize: number;
      missing: Range[];
      connectionLimit: () => number;
      /** Takes the bytes; until the answer settles, no more should come. */
      onData: (position: number, bytes: Uint8Array) => Promise<void> | undefined;
      /** For whoever looks into trouble; without addresses. */
      onNote: (message: string) => void;
      onDone: () => void;
      onFailure: (code: number, message: string) => void;
    },
  ) {
    this.isDirect = needs.source.directUrl !== undefined;
    this.gaps = [...needs.missing];
    this.inStripes = needs.blockSize < Number.POSITIVE_INFINITY;
  }

  start(): void {
    this.startedAt = performance.now();
    this.fill();
    if (!this.connections.size) this.needs.onDone();
  }

  stop(): void {
    for (const connection of this.connections) this.disconnect(connection);
  }

  /** The limit has changed. */
  adjust(): void {
    for (const connection of [...this.connections].slice(this.needs.connectionLimit()))
      this.giveBack(connection);
    this.fill();
  }

  private fill(): void {
    const most = Math.min(this.needs.connectionLimit(), this.bearable);
    while (!this.refusal && this.connections.size < most) {
      const range = this.nextGap() ?? this.takeOver();
      if (!range) return;
      const connection: Connection = {
        next: range.start,
        end: range.end,
        requestedEnd: range.end,
        isDirect: false,
        receives: false,
        losses: 0,
        rejections: 0,
      };
      this.connections.add(connection);
      this.request(connection);
    }
  }

  private nextGap(): Range | undefined {
    const { blockSize, connectionLimit } = this.needs;
    if (this.inStripes) {
      const left = bytesOf(this.gaps);
      const count = connectionLimit();
      const msLeft = (left / this.received) * (performance.now() - this.startedAt);
      const isSlow = this.received > 0 && msLeft > soonMs;
      this.inStripes = left > count * stripeBytes && !isSlow;
      if (!this.inStripes) this.gaps = shareOut(this.gaps, count, blockSize);
    }
    const next = this.gaps.shift();
    if (!next || !this.inStripes) return next;
    const [stripe, rest] = cutAfter(next, stripeBytes, blockSize);
    if (rest) this.gaps.unshift(rest);
    return stripe;
  }

  /** The second half of the longest run. */
  private takeOver(): Range | undefined {
    let longest: Connection | undefined;
    for (const connection of this.connections)
      if (!longest || connection.end - connection.next > longest.end - longest.next) longest = connection;
    const middle = longest && halfWay({ start: longest.next, end: longest.end }, this.needs.blockSize);
    if (!longest || middle === undefined) return undefined;
    const range = { start: middle, end: longest.end };
    longest.end = middle;
    return range;
  }

  private request(connection: Connection): void {
    const { source, requests } = this.needs;
    const header: Record<string, string> = { 'Accept-Encoding': 'identity' };
    if (connection.end === Number.POSITIVE_INFINITY) connection.next = 0;
    else header.Range = `bytes=${connection.next}-${connection.end - 1}`;
    if (source.cookie) header.Cookie = source.cookie;
    connection.requestedEnd = connection.end;
    connection.isDirect = this.isDirect;
    connection.receives = false;
    connection.request = requests.get(this.isDirect ? source.directUrl! : source.url, header, {
      onData: bytes => this.onData(connection, bytes),
      onEnd: (code, message) => this.onEnd(connection, code, message),
    });
  }

  private onData(connection: Connection, bytes: Uint8Array): Promise<void> | undefined {
    const position = connection.next;
    while (connection.end <= position + bytes.length && this.takeBack(connection));
    const wanted = bytes.subarray(0, Math.min(bytes.length, connection.end - position));
    if (!wanted.length) return undefined;
    connection.next += wanted.length;
    this.received += wanted.length;
    connection.receives = true;
    connection.losses = connection.rejections = 0;
    const room = this.needs.onData(position, wanted);
    if (this.isBroken) {
      this.isBroken = false;
      this.bearable = Number.POSITIVE_INFINITY;
      this.fill();
    }
    if (connection.next === connection.end && connection.end < connection.requestedEnd)
      this.onRunDone(connection);
    return room;
  }

  private onEnd(connection: Connection, code: number, message: string): void {
    connection.request = undefined;
    const isWhole =
      connection.end === Number.POSITIVE_INFINITY ? code === 0 : connection.next === connection.end;
    if (isWhole) this.onRunDone(connection);
    else this.onTrouble(connection, code, message);
  }

  private onTrouble(connection: Connection, code: number, message: string): void {
    const trouble = troubleOf(code, message);
    const isOutOfReach = trouble === 'lost' && code === -1 && connection.isDirect && !connection.receives;
    connection.receives = false;
    if (trouble === 'refused') this.refusal ??= { code, message };
    if (this.refusal) {
      this.giveBack(connection);
    } else if (trouble === 'rejected' && connection.rejections++ === mostRejectedRetries) {
      this.fail(502, message);
    } else if (isOutOfReach) {
      this.isDirect = false;
      this.request(connection);
    } else if ([...this.connections].some(other => other.receives)) {
      this.bearable = this.connections.size - 1;
      this.needs.onNote(`${trouble} with ${code}: reducing connections to ${this.bearable}`);
      this.giveBack(connection);
    } else {
      const pause = pauseAfter(connection.losses++);
      this.needs.onNote(`${trouble} with ${code}: next request in ${pause} ms`);
      this.isBroken = true;
      connection.retry = setTimeout(() => this.request(connection), pause).unref();
    }
  }

  private onRunDone(connection: Connection): void {
    this.disconnect(connection);
    this.fill();
    this.endIfIdle();
  }

  private giveBack(connection: Connection): void {
    this.disconnect(connection);
    if (connection.next < connection.end) this.gaps.push({ start: connection.next, end: connection.end });
    this.gaps.sort((a, b) => a.start - b.start);
    for (const receiving of this.connections) this.handBack(receiving);
    this.endIfIdle();
  }

  /** Who has taken over the next part of its run, and got nothing of it yet, is too late. */
  private takeBack(connection: Connection): boolean {
    for (const other of this.connections) {
      const isNext = other.next === connection.end && other.end <= connection.requestedEnd;
      if (!isNext || other.receives || other === connection) continue;
      connection.end = other.end;
      this.disconnect(other);
      return true;
    }
    return false;
  }

  /** Others have taken over a part from this connection and left it. Its own request still brings those bytes. */
  private handBack(connection: Connection): void {
    const isNext = ({ start, end }: Range) => start === connection.end && end <= connection.requestedEnd;
    for (let at = this.gaps.findIndex(isNext); at >= 0; at = this.gaps.findIndex(isNext))
      connection.end = this.gaps.splice(at, 1)[0]!.end;
  }

  private endIfIdle(): void {
    if (this.connections.size) return;
    if (this.gaps.length) this.fail(this.refusal!.code, this.refusal!.message);
    else this.needs.onDone();
  }

  private fail(code: number, message: string): void {
    this.stop();
    this.needs.onFailure(code, message);
  }

  private disconnect(connection: Connection): void {
    clearTimeout(connection.retry);
    if (connection.request !== undefined) this.needs.requests.close(connection.request);
    this.connections.delete(connection);
  }
}
