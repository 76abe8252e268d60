import { once } from 'node:events';
import { createWriteStream, mkdirSync, type WriteStream } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { localDate } from '../../common/localTime';
import { withoutColours } from './colours';
import { logFileName } from './logFileName';
import { onOneLine } from './renderValues';

/** "main" for the host's own lines, "renderer" for those that pages send. */
export type LogStream = 'main' | 'renderer';

/** Appends lines to the day's file of each stream. Never fails its caller: a line that can't be written is lost. */
export class LogSink {
  private folder: string | undefined;
  private readonly early: { stream: LogStream; entry: string }[] = [];
  private readonly open = new Map<LogStream, WriteStream>();
  private openedOn = '';
  private onNewDay = () => {};

  /** Lines from before this call are kept until now. `onNewDay` hears of each day that gets a file, also of the first. */
  setFolder(folder: string, onNewDay = () => {}): void {
    this.folder = folder;
    this.onNewDay = onNewDay;
    for (const { stream, entry } of this.early.splice(0)) this.write(stream, entry);
  }

  appendLogLine(stream: LogStream, level: string, tag: string, text: string): void {
    const [oneLevel, oneTag, oneText] = [level, tag, withoutColours(text)].map(onOneLine);
    const entry = `${new Date().toISOString()} ${oneLevel} [${oneTag}] ${oneText}\n`;
    if (this.folder === undefined) this.early.push({ stream, entry });
    else this.write(stream, entry);
  }

  /** A line that comes later opens its stream again. */
  closeLogStreams(): void {
    for (const file of this.open.values()) file.end();
    this.open.clear();
  }

  /** Closes the streams and waits until their lines are in the files. */
  async flush(limitMs = 1000): Promise<void> {
    const written = [...this.open.values()].filter(file => !file.destroyed).map(file => once(file, 'close'));
    this.closeLogStreams();
    await Promise.race([Promise.allSettled(written), wait(limitMs, undefined, { ref: false })]);
  }

  private write(stream: LogStream, entry: string): void {
    const today = localDate(new Date());
    if (this.openedOn !== today) {
      this.closeLogStreams();
      this.openedOn = today;
      this.onNewDay();
    }
    this.fileOf(stream)?.write(entry);
  }

  private fileOf(stream: LogStream): WriteStream | undefined {
    const open = this.open.get(stream);
    if (open && !open.destroyed) return open;
    const folder = this.folder as string;
    try {
      mkdirSync(folder, { recursive: true });
    } catch {
      return undefined;
    }
    const file = createWriteStream(path.join(folder, logFileName(stream, this.openedOn)), { flags: 'a' });
    file.on('error', () => {});
    this.open.set(stream, file);
    return file;
  }
}
