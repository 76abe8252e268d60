import type { IncomingHttpHeaders } from 'node:http';
import type { GetRequest } from './HttpGets';

export type ReceiveOrder =
  | { do: 'get'; id: number; request: GetRequest }
  | { do: 'abort'; id: number }
  /** One more piece has found its place. Here is an older one to be filled. */
  | { do: 'goOn'; id: number; piece?: Uint8Array };

export type ReceiveReport =
  | { id: number; is: 'response'; status: number; length: number; headers: IncomingHttpHeaders }
  | { id: number; is: 'data'; bytes: Uint8Array }
  | { id: number; is: 'end' }
  | { id: number; is: 'error'; text: string }
  | { id: number; is: 'fallback'; reason: string; sticky: boolean };
