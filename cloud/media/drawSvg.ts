import type { ChildProcess } from 'node:child_process';
import { giveUpAfter } from '../../common/limit';
import { startProcess } from '../../engine/startThread';
import type { PictureSize } from './scalePicture';

export interface SvgOrder {
  file: string;
  size: PictureSize;
}

type Picture = Uint8Array | undefined;

/** In milliseconds. */
const longest = 10_000;

/**
 * A small drawing can take hours, and anybody may send one. Nothing ends that but the end of its process, so they have
 * one of their own, which draws them one after the other.
 */
class SvgProcess {
  private process: ChildProcess | undefined;
  /** Its start takes no drawing's time. */
  private isReady: Promise<unknown> = Promise.resolve();
  private last: Promise<unknown> = Promise.resolve();
  private answer: (picture: Picture) => void = () => {};

  /** Nothing for what can't be drawn. */
  draw(order: SvgOrder): Promise<Picture> {
    const drawing = this.last.then(() => this.drawNow(order));
    this.last = drawing;
    return drawing;
  }

  private async drawNow(order: SvgOrder): Promise<Picture> {
    const process = (this.process ??= this.start());
    const drawn = new Promise<Picture>(resolve => {
      this.answer = resolve;
    });
    let stopLimit = () => {};
    void this.isReady.then(() => {
      stopLimit = giveUpAfter(longest, () => process.kill('SIGKILL'));
      // Where it fails, the process has just ended, which is an answer, too.
      process.send(order, () => {});
    });
    return drawn.finally(() => stopLimit());
  }

  private start(): ChildProcess {
    const process = startProcess(new URL('./svgWorker.ts', import.meta.url));
    this.isReady = new Promise(resolve => {
      process.once('message', () => {
        process.on('message', picture => this.answer((picture as Uint8Array | null) ?? undefined));
        resolve(undefined);
      });
    });
    process.on('exit', () => {
      this.process = undefined;
      this.answer(undefined);
    });
    process.unref();
    process.channel?.unref();
    return process;
  }
}

const svgProcess = new SvgProcess();

export const drawSvg = (order: SvgOrder): Promise<Picture> => svgProcess.draw(order);
