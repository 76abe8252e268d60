import { gunzipSync } from 'node:zlib';
import type { PageMessage, PageQuestion } from '../messages';
import { readLargeMessage } from './readMessage';

type SyncQuestion = PageQuestion & { kind: 'sync' };

/** Joins what a page sends in pieces. */
export class LargeMessages {
  private document = '';
  private pieces: Buffer[] = [];
  private question?: SyncQuestion;

  /** Answers the whole message with its last piece. Fails when that is none. */
  join(document: string, { data, isLast }: PageMessage & { kind: 'piece' }): PageMessage | undefined {
    if (document !== this.document) this.pieces = [];
    this.document = document;
    this.pieces.push(gunzipSync(Buffer.from(data, 'base64')));
    if (!isLast) return undefined;
    const text = Buffer.concat(this.pieces).toString();
    this.pieces = [];
    const whole = readLargeMessage(text);
    if (!whole) throw new Error('A page has sent pieces of no message.');
    return whole.message;
  }

  keepQuestion(question: SyncQuestion): void {
    this.question = question;
  }

  takeQuestion(): SyncQuestion {
    const { question } = this;
    this.question = undefined;
    if (!question) throw new Error('The question that went ahead has not come.');
    return question;
  }
}
