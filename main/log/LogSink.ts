import { once } from 'node:events';
import { appendFileSync, createWriteStream, mkdirSync, type WriteStream } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { localDate } from '../../common/localTime';
import { withoutColours } from './colours';
import { GatheredLines } from './GatheredLines';
import { logFileName } from './logFileName';
import { onOneLine } from './renderValues';

/** "main" for the host's own lines, "renderer" for those that pages send. */
export type LogStream = 'main' | 'renderer';

/** Appends lines to the day's file of each stream. Never fails its caller: a line that can't be written is lost. */
export class LogSink {
  private folder: string | undefined;
  private readonly early: (() => void)[] = [];
  private readonly lines = {
    main: new GatheredLines(lines => this.write('main', lines)),
    renderer: new GatheredLines(lines => this.write('renderer', lines)),
  };
  private readonly open = new Map<LogStream, WriteStream>();
  /** Also those of the last day, whose lines may still be on their way. */
  private readonly unfinished = new Set<WriteStream>();
  private openedOn = '';
  private hasEnded = false;
  private onNewDay = () => {};

  /** Lines from before this call are kept until now. `onNewDay` hears of each day that gets a file, also of the first. */
  setFolder(folder: string, onNewDay = () => {}): void {
    this.folder = folder;
    this.onNewDay = onNewDay;
    for (const add of this.early.splice(0)) add();
  }

  appendLogLine(stream: LogStream, level: string, tag: string, text: string): void {
    const [oneLevel, oneTag, oneText] = [level, tag, withoutColours(text)].map(onOneLine);
    const entry = `${new Date().toISOString()} ${oneLevel} [${oneTag}] ${oneText}`;
    const add = () => this.add(stream, entry, /warn|error/i.test(level));
    if (this.folder === undefined) this.early.push(add);
    else add();
  }

  /** A line that comes later opens its stream again. */
  closeLogStreams(): void {
    this.passAll();
    for (const file of this.open.values()) file.end();
    this.open.clear();
  }

  /** Closes the streams and waits until their lines are in the files. */
  async flush(limitMs = 1000): Promise<void> {
    this.closeLogStreams();
    const written = [...this.unfinished].map(file => once(file, 'close'));
    await Promise.race([Promise.allSettled(written), wait(limitMs, undefined, { ref: false })]);
  }

  /** When the process ends: nothing is written in the background any more. */
  end(): void {
    this.hasEnded = true;
    this.passAll();
  }

  private passAll(): void {
    for (const lines of Object.values(this.lines)) lines.pass();
  }

  private add(stream: LogStream, entry: string, isUrgent: boolean): void {
    const today = localDate(new Date());
    if (this.openedOn !== today) {
      this.closeLogStreams();
      this.openedOn = today;
      this.onNewDay();
    }
    this.lines[stream].add(entry, isUrgent);
  }

  private write(stream: LogStream, lines: string): void {
    const folder = this.folder as string;
    const name = path.join(folder, logFileName(stream, this.openedOn));
    try {
      mkdirSync(folder, { recursive: true });
      if (this.hasEnded) appendFileSync(name, lines);
      else this.fileOf(stream, name).write(lines);
    } catch {}
  }

  private fileOf(stream: LogStream, name: string): WriteStream {
    const open = this.open.get(stream);
    if (open && !open.destroyed) return open;
    const file = createWriteStream(name, { flags: 'a' });
    file.on('error', () => {});
    file.once('close', () => this.unfinished.delete(file));
    this.unfinished.add(file);
    this.open.set(stream, file);
    return file;
  }
}
