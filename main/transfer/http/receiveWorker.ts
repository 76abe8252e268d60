import type { IncomingHttpHeaders } from 'node:http';
import { parentPort } from 'node:worker_threads';
import { Batch } from '../../../engine/Batch';
import { keepPiece } from '../../../engine/usedPieces';
import { type HeldStream, HttpGets } from './HttpGets';
import { Pieces } from './Pieces';
import type { ReceiveOrder, ReceiveReport } from './receiveMessages';
import { threadSockets } from './socketLimits';

/** Pieces of one answer that may be on their way to the host's thread. */
const mostUnderway = 3;

const gets = new HttpGets(threadSockets);
const running = new Map<number, { abort(): void; goOn(): void }>();

const reports = new Batch<ReceiveReport>((all, handedOver) => parentPort!.postMessage(all, handedOver));
const tell = reports.add.bind(reports);

parentPort!.on('message', (orders: ReceiveOrder[]) => {
  for (const order of orders)
    if (order.do === 'get') start(order);
    else if (order.do === 'goOn') {
      if (order.piece) keepPiece(order.piece);
      running.get(order.id)?.goOn();
    } else {
      running.get(order.id)?.abort();
      running.delete(order.id);
    }
});

// It is ready.
parentPort!.postMessage([]);

function start({ id, request }: Extract<ReceiveOrder, { do: 'get' }>): void {
  let underway = 0;
  let body: HeldStream | undefined;
  const pieces = new Pieces(bytes => {
    underway++;
    if (underway === mostUnderway) body?.pause();
    tell({ id, is: 'data', bytes }, bytes.buffer as ArrayBuffer);
  });
  const end = (report: ReceiveReport) => {
    pieces.flush();
    running.delete(id);
    tell(report);
  };
  const abort = gets.get(request, {
    onResponse(status, length, headers, stream) {
      body = stream;
      pieces.expect(length);
      tell({ id, is: 'response', status, length, headers: factsIn(headers) });
    },
    onData: bytes => pieces.add(bytes),
    onEnd: () => end({ id, is: 'end' }),
    onError: text => end({ id, is: 'error', text }),
    onFallback: (reason, sticky) => end({ id, is: 'fallback', reason, sticky }),
  });
  running.set(id, {
    abort() {
      pieces.drop();
      abort();
    },
    goOn() {
      underway--;
      if (underway === mostUnderway - 1) body?.resume();
    },
  });
}

/** What the host looks at: each further header takes its time on both sides. */
const factsIn = (headers: IncomingHttpHeaders): IncomingHttpHeaders => ({
  'content-range': headers['content-range'],
  'content-length': headers['content-length'],
  'content-encoding': headers['content-encoding'],
  etag: headers.etag,
});
