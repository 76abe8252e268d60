import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { channels } from '../../bridge/channels';
import { longestDiagTexts } from '../../common/telemetry/longestDiagTexts';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';

const log = createMainLogger('transfer-diag');

type Entry = Record<string, unknown>;

const most = 100;
const mostInLog = 30;

/**
 * A file that lies there while the client runs: whoever finds it at the start knows that the last run didn't end well.
 * Keeps also the gravest of what happened to transfers, for the time when the page can't write it any more.
 */
export class TransferLifecycleLock {
  private readonly file: string;
  private wasExitClean?: boolean;
  private trail: Entry[] = [];

  constructor(userData: string) {
    this.file = path.join(userData, 'transfer-running.lock');
  }

  initOnStartup(): void {
    if (this.wasExitClean !== undefined) return;
    this.wasExitClean = true;
    try {
      const isLeft = existsSync(this.file);
      mkdirSync(path.dirname(this.file), { recursive: true });
      writeFileSync(this.file, JSON.stringify({ pid: process.pid, startedAt: Date.now() }));
      this.wasExitClean = !isLeft;
    } catch (error) {
      log.warn('[lifecycle] running.lock init failed:', error);
    }
  }

  serve(registry: BridgeRegistry): void {
    registry.handle(channels.diag.getPreviousCleanExit, () => this.wasExitClean);
    registry.listen(channels.diag.mirrorP0, (_page, entries) => this.mirror(entries));
  }

  dumpOnProcessGone(
    source: 'render-process-gone' | 'child-process-gone',
    reason: string,
    exitCode: number | undefined,
  ): void {
    if (reason === 'clean-exit') return;
    const count = `p0Count=${this.trail.length}`;
    log.warn(`[lifecycle] ${source} reason=${reason} exitCode=${exitCode ?? 'unknown'} ${count}`, {
      p0Trail: this.trail.slice(-mostInLog),
    });
  }

  markCleanExit(): void {
    try {
      rmSync(this.file, { force: true });
    } catch (error) {
      log.warn('[lifecycle] running.lock unlink failed:', error);
    }
  }

  private mirror(entries: unknown): void {
    if (!Array.isArray(entries)) return;
    const taken = entries
      .slice(-most)
      .map(entry => clamp(Object(entry)))
      .filter(entry => entry !== undefined);
    this.trail = [...this.trail, ...taken].slice(-most);
  }
}

function clamp(entry: Entry): Entry | undefined {
  const { ts, priority, kind } = entry;
  if (typeof kind !== 'string' || !Number.isFinite(ts)) return undefined;
  const texts = Object.entries(longestDiagTexts).flatMap(([name, length]) => {
    const text = entry[name];
    return typeof text === 'string' ? [[name, text.slice(0, length)]] : [];
  });
  const grade = typeof priority === 'string' ? priority.slice(0, 2) : 'P0';
  return { ts, priority: grade, kind: kind.slice(0, 32), ...Object.fromEntries(texts) };
}
