import {
  type UploadAnswer,
  type UploadOpened,
  type UploadOpening,
  uploadHeaders,
  uploadPaths,
} from '../../common/wire/uploadServer';
import type { SendRate } from './SendRate';
import { isSmall } from './SmallFile';
import type { UploadConnections } from './UploadConnections';
import { UploadFailure } from './UploadFailure';

const noChannel = { ret: 10007, msg: 'server granted no channel' };
const badChannel = { ret: 10008, msg: 'bad channel id' };
/** What came was none of the server's answers. */
const noAnswer = 10005;
/** Stands for a channel where a small file goes as a whole, without an opening. */
const asWhole = 'whole';

interface Way {
  rate: SendRate;
  onSent: (bytes: number) => void;
}

/** The server that takes the blocks of one granted upload. */
export class UploadServer {
  private opening?: UploadOpening;

  constructor(
    private readonly connections: UploadConnections,
    private readonly grant: { host: string; port: number; checkKey: string },
    private readonly signal: AbortSignal,
    private readonly onSign: () => void,
  ) {}

  async open(opening: UploadOpening): Promise<Pick<UploadOpened, 'channels' | 'have'>> {
    this.opening = opening;
    return isSmall(opening) ? { channels: [asWhole], have: [] } : this.askFor(opening);
  }

  async sendBlock(index: number, channel: string, bytes: Buffer, way: Way): Promise<void> {
    if (channel !== asWhole) return this.put(`${uploadPaths.slice}${index}`, channel, bytes, way);
    try {
      await this.put(uploadPaths.whole, channel, bytes, way);
    } catch (error) {
      if (!(error instanceof UploadFailure && error.code === noAnswer)) throw error;
      // An older server doesn't know what was asked, and takes only blocks of what was opened.
      const { channels } = await this.askFor(this.opening!);
      await this.put(`${uploadPaths.slice}${index}`, channels[0]!, bytes, way);
    }
  }

  async commit(): Promise<void> {
    await this.ask('POST', uploadPaths.commit, Buffer.alloc(0), { headers: {} });
  }

  private async askFor(opening: UploadOpening): Promise<UploadOpened> {
    const answer = (await this.ask('POST', uploadPaths.open, Buffer.from(JSON.stringify(opening)), {
      headers: { 'content-type': 'application/json' },
    })) as UploadOpened;
    if (!answer.channels?.length) throw new UploadFailure(noChannel.ret, noChannel.msg);
    return answer;
  }

  private async put(path: string, channel: string, bytes: Buffer, way: Way): Promise<void> {
    const headers = { [uploadHeaders.channel]: channel, 'content-type': 'application/octet-stream' };
    await this.ask('PUT', path, bytes, { headers, ...way });
  }

  private async ask(
    method: string,
    path: string,
    body: Buffer,
    { headers, ...way }: { headers: Record<string, string>; rate?: SendRate; onSent?: (n: number) => void },
  ): Promise<UploadAnswer> {
    const { host, port, checkKey } = this.grant;
    const text = await this.connections.send({
      host,
      port,
      method,
      path,
      headers: { ...headers, [uploadHeaders.key]: checkKey },
      body,
      signal: this.signal,
      onSign: this.onSign,
      ...way,
    });
    const answer = parse(text);
    if (answer.ret === noChannel.ret) throw new UploadFailure(noChannel.ret, noChannel.msg);
    if (answer.ret === badChannel.ret) throw new UploadFailure(badChannel.ret, badChannel.msg);
    if (answer.ret !== 0) throw new UploadFailure(answer.ret, String(answer.msg ?? ''), true);
    return answer;
  }
}

function parse(text: string): UploadAnswer {
  let why = 'no return code';
  try {
    const answer = JSON.parse(text);
    if (Number.isSafeInteger(answer?.ret)) return answer;
  } catch (error) {
    why = (error as Error).message;
  }
  throw new UploadFailure(noAnswer, `bad json: ${why} (body = ${text.slice(0, 500)})`);
}
