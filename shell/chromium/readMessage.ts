import type { PageEnvelope, PageMessage, PageQuestion, PageQuestionEnvelope } from '../messages';

type Shape = 'string' | 'number' | 'boolean' | 'list' | { [field: string]: Shape };

const call: Shape = { channel: 'string', args: 'list' };

const messages: Record<PageMessage['kind'], Shape> = {
  started: {},
  request: { id: 'number', ...call },
  send: call,
  files: { id: 'number' },
  key: { key: { key: 'string', shift: 'boolean', control: 'boolean', alt: 'boolean', meta: 'boolean' } },
  behind: {},
  navigation: { url: 'string' },
  window: { url: 'string' },
  resized: { size: { width: 'number', height: 'number' } },
  piece: { data: 'string', isLast: 'boolean' },
  ahead: { question: call },
};

const questions: Record<PageQuestion['kind'], Shape> = {
  sync: call,
  navigation: { url: 'string' },
  ahead: {},
};

// Every document can reach the host's binding, also one from the web: what has not the right shape is no message.

export const readMessage = (text: string): PageEnvelope | null =>
  read(text, { document: 'string', number: 'number' }, 'message', messages);

/** One that came in pieces. */
export const readLargeMessage = (text: string): Pick<PageEnvelope, 'message'> | null =>
  read(text, {}, 'message', messages);

export const readQuestion = (text: string): PageQuestionEnvelope | null =>
  read(text, { document: 'string', after: 'number' }, 'question', questions);

function read<Envelope>(
  text: string,
  outside: Record<string, Shape>,
  inside: string,
  kinds: Record<string, Shape>,
): Envelope | null {
  try {
    const envelope = JSON.parse(text);
    const { kind } = envelope[inside];
    const isMeant = Object.hasOwn(kinds, kind) && fits(envelope, { ...outside, [inside]: kinds[kind]! });
    return isMeant ? envelope : null;
  } catch {
    return null;
  }
}

function fits(value: unknown, shape: Shape): boolean {
  if (shape === 'list') return Array.isArray(value);
  if (typeof shape === 'string') return typeof value === shape;
  const fields = Object(value) as Record<string, unknown>;
  return Object.entries(shape).every(([name, inner]) => fits(fields[name], inner));
}
