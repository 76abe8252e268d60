import type { KeyPress, Size } from './types';

/** What the runtime in a page tells the host, in the order in which it happened. */
export type PageMessage =
  | { kind: 'started' }
  | { kind: 'request'; id: number; channel: string; args: unknown[] }
  | { kind: 'send'; channel: string; args: unknown[] }
  /** Dropped or chosen files wait in the page for their paths. */
  | { kind: 'files'; id: number }
  | { kind: 'key'; key: KeyPress }
  /** Something was typed a while ago, and is worked off only now. */
  | { kind: 'behind' }
  | { kind: 'navigation'; url: string }
  | { kind: 'window'; url: string }
  | { kind: 'resized'; size: Size }
  /** Of a large message, packed, as Base64. */
  | { kind: 'piece'; data: string; isLast: boolean }
  /** Goes ahead of a question that is too large for its own road. */
  | { kind: 'ahead'; question: PageQuestion & { kind: 'sync' } };

/** A message as it travels: numbered, so that a synchronous read can name those that it must not overtake. */
export interface PageEnvelope {
  document: string;
  number: number;
  message: PageMessage;
}

/** What the page stands still for. */
export type PageQuestion =
  | { kind: 'sync'; channel: string; args: unknown[] }
  /** May the page go there? */
  | { kind: 'navigation'; url: string }
  /** The one that went ahead. */
  | { kind: 'ahead' };

export interface PageQuestionEnvelope {
  document: string;
  /** The number of the last message before the question. */
  after: number;
  question: PageQuestion;
}

export type PageAnswer = { value?: unknown } | { error: PageFailure };

/** A failure of the host as its page meets it. The code tells which one, and the values what its text speaks of. */
export interface PageFailure {
  message: string;
  code?: string;
  values?: Record<string, string | number>;
}

export type HostMessage =
  | { kind: 'answer'; id: number; answer: PageAnswer }
  | { kind: 'push'; channel: string; args: unknown[] }
  | { kind: 'paths'; id: number; paths: string[] }
  | { kind: 'frameRate'; perSecond: number };

/**
 * Begins each piece of a message that travels packed, as Base64. The browser needs far longer to pass a long text on than to unpack
 * it, above all one with letters beyond Latin.
 */
export const packedMark = 'gzip,';

/** The function through which a page tells something, and the object through which the host reaches its runtime. */
export const pageBinding = 'shellTell';
export const pageRuntime = 'shellRuntime';

/** Synchronous reads are requests to this address; they never reach a network. */
export const questionAddress = 'https://host.invalid/';
