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
/** Stands for a channel where a small file goes as a whole, without an opening. */
const asWhole = 'whole';

/** The server that takes the blocks of one granted upload. */
export class UploadServer {
  constructor(
    private readonly connections: UploadConnections,
    private readonly grant: { host: string; port: number; checkKey: string },
    private readonly signal: AbortSignal,
    private readonly onSign: () => void,
  ) {}

  async open(opening: UploadOpening): Promise<Pick<UploadOpened, 'channels' | 'have'>> {
    if (isSmall(opening)) return { channels: [asWhole], have: [] };
    const answer = (await this.ask('POST', uploadPaths.open, Buffer.from(JSON.stringify(opening)), {
      headers: { 'content-type': 'application/json' },
    })) as UploadOpened;
    if (!answer.channels?.length) throw new UploadFailure(noChannel.ret, noChannel.msg);
    return answer;
  }

  async sendBlock(
    index: number,
    channel: string,
    bytes: Buffer,
    way: { rate: SendRate; onSent: (bytes: number) => void },
  ): Promise<void> {
    const headers = { [uploadHeaders.channel]: channel, 'content-type': 'application/octet-stream' };
    const path = channel === asWhole ? uploadPaths.whole : `${uploadPaths.slice}${index}`;
    await this.ask('PUT', path, bytes, { headers, ...way });
  }

  async commit(): Promise<void> {
    await this.ask('POST', uploadPaths.commit, Buffer.alloc(0), { headers: {} });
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
    if (answer.ret !== 0) throw new UploadFailure(answer.ret, String(answer.msg ?? ''));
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
  throw new UploadFailure(10005, `bad json: ${why} (body = ${text.slice(0, 500)})`);
}
