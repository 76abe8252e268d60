import type { HashThreads } from '../hash/HashThreads';
import { pauseAfter } from '../pauseAfter';
import type { UploadTaskParams } from '../types';
import type { SendRate } from './SendRate';
import { isSmall, SmallFile } from './SmallFile';
import { otherContent, SourceFile } from './SourceFile';
import { ConnectionLostError, type UploadConnections } from './UploadConnections';
import { UploadFailure } from './UploadFailure';
import { UploadServer } from './UploadServer';

/** One for all: to make an error takes longer than the rest of an end. */
const whyOver = new Error('The upload is over');

interface Block {
  index: number;
  size: number;
  /** The most that one attempt has given to the socket. */
  sent: number;
  /** Attempts that have broken off. */
  breaks: number;
}

/** One file on its way to the server. Whoever runs it gives it turns: a turn is at most one block. */
export class UploadTask {
  /** Grows up to the size of the file, and never falls. */
  uploadedSize = 0;
  /** All bytes that have brought the upload forward. */
  moved = 0;
  /** How often the server has told that it works on what it has got. */
  signs = 0;

  /** Blocks go side by side, the rest alone. */
  private stage: 'open' | 'send' | 'commit' = 'open';
  private readonly over = new AbortController();
  private readonly end = new Promise<void>(resolve => {
    this.over.signal.addEventListener('abort', () => resolve());
  });
  private readonly server: UploadServer;
  private file?: SourceFile | SmallFile;
  private freeChannels: string[] = [];
  private missing: Block[] = [];
  /** The missing blocks, and those on their way. */
  private unconfirmed = 0;
  private underway = 0;
  private losses = 0;
  /** As many connections as the server has shown to bear; now and then one more is tried. */
  private bearable = Number.POSITIVE_INFINITY;
  private pause?: NodeJS.Timeout;

  constructor(
    private readonly params: UploadTaskParams,
    private readonly needs: {
      connections: UploadConnections;
      threads: HashThreads;
      rate: SendRate;
      /** It wants more turns than before. */
      onReady: () => void;
      onFinish: (code: number, message: string, isRefusal?: true) => void;
    },
  ) {
    const { serverName, serverIp, serverPort: port, checkKey } = params;
    const grant = { host: serverName || serverIp, port, checkKey };
    this.server = new UploadServer(needs.connections, grant, this.over.signal, () => {
      this.signs++;
    });
  }

  get wantsTurn(): boolean {
    if (this.pause || this.isOver) return false;
    if (this.stage !== 'send') return this.underway === 0;
    const granted = Math.max(1, this.params.channelCount + this.params.extChannelCount);
    const most = Math.min(granted, Math.floor(this.bearable));
    return this.canSend && this.underway < most;
  }

  get goesFirst(): boolean {
    return this.params.goesFirst === true;
  }

  private get canSend(): boolean {
    return this.missing.length > 0 && this.freeChannels.length > 0;
  }

  /** Or has tried to: nobody knows what has come of that. */
  get isCommitting(): boolean {
    return this.stage === 'commit';
  }

  /** Nothing is asked of the server: others have the turns. */
  get isWaiting(): boolean {
    return this.underway === 0 && !this.pause;
  }

  private get isOver(): boolean {
    return this.over.signal.aborted;
  }

  /** Ends with the task at the latest: a drive that no longer answers keeps its work for as long as the system waits. */
  async takeTurn(): Promise<void> {
    await Promise.race([this.work(), this.end]);
  }

  finish(code: number, message: string, isRefusal?: true): void {
    if (this.isOver) return;
    this.stop();
    this.needs.onFinish(code, message, isRefusal);
  }

  stop(): void {
    clearTimeout(this.pause);
    this.over.abort(whyOver);
    this.closeFile();
  }

  private async work(): Promise<void> {
    this.underway++;
    try {
      if (this.stage === 'open') await this.open();
      // Another turn may have taken the last block since it was opened.
      if (this.stage === 'send' && this.canSend) await this.sendNext();
      if (this.stage === 'commit') await this.commit();
      this.losses = 0;
    } catch (error) {
      if (error instanceof ConnectionLostError) this.waitAfter(error);
      else if (error instanceof UploadFailure) this.finish(error.code, error.message, error.isRefusal);
      else this.finish(-1, String(error));
    } finally {
      this.underway--;
      this.closeFile();
    }
  }

  private async open(): Promise<void> {
    const { filePath, fileSize: size, sliceSize: slice, sha: shas, uploadExInfo: ex } = this.params;
    const isWhole = isSmall({ size, slice });
    this.file ??= isWhole
      ? await SmallFile.open(filePath, size, this.needs.threads)
      : await SourceFile.open(filePath);
    // The server may have kept some of its blocks. Nobody reads those again.
    const hasChanged = !isWhole && (await this.params.hasChanged?.());
    if (this.file.size !== size || hasChanged) throw otherContent();
    const { channels, have } = await this.server.open({ size, slice, shas, ex });
    this.freeChannels = channels;
    for (let index = 0; index * slice < size; index++) {
      const block = { index, size: Math.min(slice, size - index * slice), sent: 0, breaks: 0 };
      if (have.some(([first, end]) => first <= index && index < end)) this.uploadedSize += block.size;
      else this.missing.push(block);
    }
    this.unconfirmed = this.missing.length;
    this.stage = this.unconfirmed ? 'send' : 'commit';
  }

  private async sendNext(): Promise<void> {
    const block = this.missing.shift()!;
    const channel = this.freeChannels.shift()!;
    this.needs.onReady();
    try {
      await this.send(block, channel);
    } catch (error) {
      this.missing.unshift(block);
      throw error;
    } finally {
      this.freeChannels.push(channel);
    }
    this.bearable += 0.2;
    if (--this.unconfirmed === 0) this.stage = 'commit';
  }

  private async send(block: Block, channel: string): Promise<void> {
    const bytes = await this.file!.read(block.index * this.params.sliceSize, block.size);
    let before = 0;
    const onSent = (sent: number) => {
      const isNew = sent > block.sent;
      // Bytes that a broken connection has lost count as movement when they are sent again, but not a third time.
      if (isNew || block.breaks < 2) this.moved += sent - before;
      if (isNew) this.uploadedSize += sent - block.sent;
      if (isNew) block.sent = sent;
      before = sent;
    };
    try {
      await this.server.sendBlock(block.index, channel, bytes, { rate: this.needs.rate, onSent });
      // After an early answer the socket may still hold some of them.
      if (before === bytes.length) this.file!.giveBack(bytes);
    } catch (error) {
      if (before > 0) block.breaks++;
      throw error;
    }
  }

  private async commit(): Promise<void> {
    // A small file is soon sent again, so it is looked at only once.
    if (this.file instanceof SourceFile) await this.assertUnchanged();
    await this.server.commit();
    await this.assertUnchanged();
    this.finish(0, '');
  }

  /** People take a finished upload for a copy of what lies on the disk now. */
  private async assertUnchanged(): Promise<void> {
    if (await this.file!.hasChanged()) throw otherContent();
  }

  /** While other connections still send, the task does with one fewer. Without any, it pauses and tries again. */
  private waitAfter({ wasIdle }: ConnectionLostError): void {
    if (wasIdle || this.isOver) return;
    if (this.underway > 1) {
      this.bearable = this.underway - 1;
      return;
    }
    this.bearable = Number.POSITIVE_INFINITY;
    this.pause = setTimeout(
      () => {
        this.pause = undefined;
        this.needs.onReady();
      },
      pauseAfter(this.losses++),
    ).unref();
  }

  private closeFile(): void {
    if (this.isOver && this.underway === 0) void this.file?.close();
  }
}
