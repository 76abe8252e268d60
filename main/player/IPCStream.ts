import { Writable } from 'node:stream';
import { decodePlayerFrame, headerLength, type PlayerFrame } from './IPCProtocol';

/** Cuts frames out of the bytes that are written to it. Fails at a length that no frame can have. */
export class IPCStream extends Writable {
  private rest = Buffer.alloc(0);

  constructor(private readonly onFrame: (frame: PlayerFrame) => void) {
    super();
  }

  override _write(bytes: Buffer, _encoding: BufferEncoding, done: (error?: Error) => void): void {
    this.rest = Buffer.concat([this.rest, bytes]);
    while (this.rest.length >= 4) {
      const length = this.rest.readUInt32LE();
      if (length < headerLength) {
        done(new Error(`[IPCStream] a frame can't have ${length} bytes`));
        return;
      }
      if (this.rest.length < length) break;
      const frame = this.rest.subarray(0, length);
      this.rest = this.rest.subarray(length);
      this.onFrame(decodePlayerFrame(frame));
    }
    done();
  }
}
