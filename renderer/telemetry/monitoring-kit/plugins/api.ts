import type { Fields } from '../../../../common/isRecord';
import { getRequestType, isSecure, isWanted, queryOf, withoutQuery } from '../core/addresses';
import { bodyText, retCodeParser } from '../core/answers';
import type { Kit } from '../core/Kit';
import { isSlow } from '../core/KitConfig';
import type { KitPlugin, PluginContext } from '../core/KitPlugin';
import { readText } from '../core/readText';
import { StreamTiming } from '../core/StreamTiming';
import { noTiming, roundTime, type TimingFields } from '../core/timing';
import { readTrace, traceHeaderFor } from '../core/traceHeaders';
import { type FetchCall, watchFetch } from '../hooks/fetchHook';
import { changeRequests, type RequestChange } from '../hooks/requestChanges';
import { watchXhr, type XhrCall, type XhrFailure } from '../hooks/xhrHook';
import { pick } from '../records';

/** Of a body, in bytes: more is nobody's to copy. */
const mostCopied = 1024 * 1024;
/** The page may never read an answer to its end. */
const longestAnswerMs = 60_000;
const longestFailureMs = 100;
const copiedTypes = /^text\/|json|event-stream/;
const flvAddress = /\.flv(\?|$)/;

interface Finished {
  by: 'fetch' | 'xhr';
  address: string;
  method: string;
  body: unknown;
  startedAt: number;
  elapsed: number;
  status: number;
  /** What went wrong on the way. */
  failure?: string;
  /** In place of the usual message. */
  msg?: string;
  contentType: string;
  answer: string;
  ctx: unknown;
  requestHeader(name: string): string | null | undefined;
  answerHeader(name: string): string | null | undefined;
  stream?: Fields;
  errorMsg?: string;
  errorType?: string;
}

type Handler = (...given: unknown[]) => unknown;
/** Without a handler, a body is told as it is. One that takes nothing needs none. */
const needsBody = (handler: unknown): boolean => typeof handler !== 'function' || handler.length > 0;
const isAnswerRead = ({ retCodeHandlerAsync, retCodeHandler, resBodyHandler }: Fields): boolean =>
  [retCodeHandlerAsync ?? retCodeHandler, resBodyHandler].some(needsBody);

const call = (handler: unknown, ...given: unknown[]): unknown =>
  typeof handler === 'function' ? (handler as Handler)(...given) : undefined;

/** The page's own requests. */
export const api: KitPlugin = {
  name: 'api',
  isLimited: true,
  start(context) {
    const stops = [watchFetches(context), watchXhrs(context)];
    const { injectTraceHeader, urlRewrite } = context.option;
    if (injectTraceHeader || urlRewrite) stops.push(changeRequests(changesOf(context)));
    return () => {
      for (const stop of stops) stop();
    };
  },
};

function changesOf({ kit, option }: PluginContext): RequestChange {
  const {
    injectTraceHeader: type,
    injectTraceUrls: urls,
    injectTraceIgnoreUrls: ignored,
    urlRewrite,
  } = option;
  const isUntouched = (address: string) => kit.ignores(address) || isFilm(kit, address);
  return {
    header: address =>
      type && !isUntouched(address)
        ? traceHeaderFor(address, { type: String(type), urls, ignored }, kit.profile.v)
        : undefined,
    address(address) {
      const other = isUntouched(address) ? undefined : kit.guard(() => call(urlRewrite, address, kit.config));
      return typeof other === 'string' ? other : undefined;
    },
  };
}

function watchFetches(context: PluginContext): () => void {
  const { kit, option } = context;
  const finished = (of: FetchCall) => ({
    by: 'fetch' as const,
    address: of.address,
    method: of.method,
    body: of.body,
    startedAt: of.startedAt,
    elapsed: performance.now() - of.startedAt,
    requestHeader: (name: string) => of.headers().get(name),
  });
  const isUntold = ({ address }: FetchCall) => isLeftOut(kit, address) || isFilm(kit, address);
  return watchFetch({
    started(of) {
      if (option.apiDetail === true && needsBody(option.reqParamHandler) && !isUntold(of))
        of.body ??= readText(of.request?.clone().body, mostCopied);
    },
    answered(of, response) {
      if (isUntold(of)) return;
      const contentType = response.headers.get('content-type') ?? '';
      const isStream = contentType.includes('text/event-stream') || call(option.isSSE, of.address) === true;
      const timing = isStream ? new StreamTiming(of.startedAt, option.isFirstSSEChunk) : undefined;
      const { status } = response;
      const about = {
        ...finished(of),
        status,
        contentType,
        ctx: response,
        failure: status <= 0 || status >= 400 ? 'failed' : undefined,
        msg: status <= 0 || status >= 400 ? 'FETCH_ERROR' : undefined,
        answerHeader: (name: string) => response.headers.get(name),
      };
      const isText = copiedTypes.test(contentType) && getRequestType(of.address, contentType) === 'api';
      const isCopied = isText && isAnswerRead(option);
      const copy = isCopied || isStream ? response.clone() : undefined;
      const heard = timing && ((piece: string, size: number) => timing.add(piece, size));
      void readText(copy?.body, mostCopied, heard).then(answer => {
        reportLater(context, { ...about, answer, stream: timing?.fields() });
      });
    },
    failed(of, failure) {
      if (isUntold(of) || option.reportWhenError === false) return;
      const { name, message } =
        failure instanceof Error ? failure : { name: 'fetch_error', message: String(failure) };
      const about = {
        ...finished(of),
        status: 0,
        contentType: '',
        answer: '',
        ctx: undefined,
        failure: 'error',
        msg: `FETCH_ERROR: ${failure} \nurl: ${of.address}\nresdata: \nstatus: 0\nretcode: unknown\n `,
        errorMsg: message,
        errorType: name,
        answerHeader: () => undefined,
      };
      reportLater(context, about);
    },
  });
}

function watchXhrs(context: PluginContext): () => void {
  const { kit, option } = context;
  const streams = new WeakMap<XhrCall, { timing: StreamTiming; read: number }>();
  return watchXhr({
    moved(of) {
      const { request } = of;
      if (request.readyState === XMLHttpRequest.HEADERS_RECEIVED) {
        const contentType = request.getResponseHeader('content-type') ?? '';
        if (contentType.includes('text/event-stream') || call(option.isSSE, of.address) === true) {
          streams.set(of, { timing: new StreamTiming(of.startedAt, option.isFirstSSEChunk), read: 0 });
        }
      }
      const stream = streams.get(of);
      if (!stream || request.readyState !== XMLHttpRequest.LOADING) return;
      const text = textOf(request);
      stream.timing.add(text.slice(stream.read));
      stream.read = text.length;
    },
    ended(of, failure) {
      if (isLeftOut(kit, of.address)) return;
      // The page may use the object again in the same turn.
      const { request } = of;
      const { status } = request;
      const contentType = request.getResponseHeader('content-type') ?? '';
      const failed: XhrFailure | 'failed' | undefined =
        failure ?? (status === 0 || status >= 400 ? 'failed' : undefined);
      const names = Array.isArray(option.resHeaders) ? option.resHeaders.map(String) : [];
      const answered = new Map(names.map(name => [name, request.getResponseHeader(name)]));
      const about: Finished = {
        by: 'xhr',
        address: of.address,
        method: of.method,
        body: of.body,
        status,
        contentType,
        failure: failed,
        msg: failed && `AJAX_ERROR: request ${failed}`,
        ...(failed && { errorMsg: `request ${failed}`, errorType: failed }),
        startedAt: of.startedAt,
        elapsed: performance.now() - of.startedAt,
        answer:
          copiedTypes.test(contentType) && isAnswerRead(option) ? textOf(request).slice(0, mostCopied) : '',
        ctx: request,
        requestHeader: name => of.headers[name],
        answerHeader: name => answered.get(name),
        stream: streams.get(of)?.timing.fields(),
      };
      reportLater(context, about);
    },
  });
}

const isFilm = ({ profile }: Kit, address: string): boolean =>
  profile.leavesFilmsAlone && flvAddress.test(address);

const isLeftOut = (kit: Kit, address: string): boolean =>
  kit.ignores(address) || kit.isRepeated(address, 'api');

const textOf = (request: XMLHttpRequest): string =>
  request.responseType === '' || request.responseType === 'text' ? request.responseText : '';

/** Later, when the page has worked with the answer. */
function reportLater(context: PluginContext, about: Finished): void {
  void report(context, about).catch(error => context.kit.logger.warn('api:', error));
}

/** The browser tells them once the whole answer has come. Earlier requests to the same address have their own. */
function timesOf({ address, startedAt, status }: Finished): Promise<PerformanceResourceTiming | undefined> {
  return new Promise(resolve => {
    const finish = (entry?: PerformanceEntry) => {
      observer.disconnect();
      clearTimeout(limit);
      resolve(entry as PerformanceResourceTiming | undefined);
    };
    const observer = new PerformanceObserver(list => {
      const entry = list.getEntriesByName(address).find(({ startTime }) => startTime >= startedAt);
      if (entry) finish(entry);
    });
    observer.observe({ type: 'resource', buffered: true });
    const limit = setTimeout(finish, status ? longestAnswerMs : longestFailureMs);
  });
}

async function report(context: PluginContext, about: Finished): Promise<void> {
  const { kit, option } = context;
  const { address, startedAt, elapsed } = about;
  const entry = await timesOf(about);
  const body = await about.body;
  const timing = entry ? kit.profile.timing(entry) : { ...noTiming, duration: roundTime(elapsed) };
  // Whether the first screen needed it shows when it is sent, and of a fetch when its answer is there.
  const decidedAt = about.by === 'xhr' ? startedAt : startedAt + timing.duration;
  const isEarly = kit.config.forceReportSlowLog && decidedAt < kit.firstScreenAt;
  const seen = {
    timing,
    nextHopProtocol: entry?.nextHopProtocol ?? '',
    ofAddress: {
      isHttps: isSecure(address),
      urlQuery: queryOf(address),
      transferSize: entry && (entry.transferSize || -1),
    },
    slowness: {
      isFirstScreenDetails: isEarly ? true : undefined,
      isSlowApi: isSlow(kit.config, 'slowApiThreshold', timing.duration) ? true : undefined,
    },
  };
  const requestType = getRequestType(address, about.contentType, option.resourceTypeHandler as never);
  if (requestType === 'static') reportFile(context, about, seen);
  else await reportCall(context, about, { ...seen, requestType, body });
}

interface Seen {
  timing: TimingFields;
  nextHopProtocol: string;
  ofAddress: Fields;
  slowness: Fields;
}

function reportFile({ kit, publish }: PluginContext, about: Finished, seen: Seen): void {
  const { address, status, errorMsg, errorType } = about;
  const { extras } = kit.profile;
  publish({
    ...seen.timing,
    ...seen.ofAddress,
    ...pick({ ...seen.slowness, assetResponseStatus: status, errorType }, extras),
    errorMsg: extras.has('errorType') ? errorMsg : undefined,
    nextHopProtocol: seen.nextHopProtocol,
    type: 'assets_speed',
    msg: 'api',
    url: withoutQuery(address),
    requestType: 'static',
    status: status || 400,
  });
}

async function reportCall(
  { kit, option, publish }: PluginContext,
  about: Finished,
  { timing, nextHopProtocol, ofAddress, slowness, requestType, body }: Seen & Fields,
): Promise<void> {
  const { address, status, failure, method } = about;
  const ret =
    failure && !status
      ? { code: 'unknown', isErr: false }
      : await retCodeParser(about.answer, option, { url: address, ctx: about.ctx, payload: body });
  const hasFailed = failure !== undefined || ret.isErr;
  const isForced = kit.sampling.isWhiteList || (hasFailed && option.reportWhenError !== false);
  const isWatched = !flvAddress.test(address) && isWanted(address, option.reportUrls, option.ignoreUrls);
  if ((!isForced && !isWatched) || (failure === 'abort' && option.reportAbort !== true)) return;
  const isDetailed =
    isForced ||
    (option.apiDetail === true && isWanted(address, option.apiDetailReportUrls, option.apiDetailIgnoreUrls));
  const [trace, span] = readTrace(about.requestHeader);
  const given = call(option.urlHandler, address, body);
  publish({
    ...timing,
    ...pick({ ...ofAddress, ...slowness, requestBy: about.by }, kit.profile.extras),
    level: failure ? 'ajax_error' : ret.isErr ? 'error' : 'info',
    type: 'api',
    msg: about.msg ?? `url: ${address} \nstatus: ${status} \nretcode: ${ret.code}`,
    errorMsg: hasFailed ? `${address},${status ? ret.code : 0}` : undefined,
    url: withoutQuery(typeof given === 'string' ? given : address),
    status,
    method,
    ret: ret.code,
    isErr: ret.isErr,
    param: isDetailed
      ? bodyText(typeof body === 'object' ? undefined : body, option.reqParamHandler, address)
      : '',
    data: isDetailed ? bodyText(about.answer, option.resBodyHandler, address) : '',
    reqHeaders: headerText('req', option.reqHeaders, about.requestHeader),
    resHeaders: headerText('res', option.resHeaders, about.answerHeader),
    trace,
    span,
    nextHopProtocol,
    requestType,
    isSSE: about.stream !== undefined,
    ...(about.stream && { ...about.stream, totalDuration: timing.duration }),
  });
}

function headerText(
  kind: string,
  names: unknown,
  headerOf: (name: string) => string | null | undefined,
): string {
  const found = (Array.isArray(names) ? names.map(String) : []).filter(name => headerOf(name));
  return found
    .map((name, index) => `${index ? '\n\n' : '\n'}${kind} header ${name}: ${headerOf(name)}`)
    .join('');
}
