import { type Fields, isRecord } from '../isRecord';
import { PicturesAside } from '../PicturesAside';
import { findWrongField } from './findWrongField';

/**
 * The wrapping of the web API's commands, for those who ask and for those who answer. A request's header and body are
 * JSON texts inside a JSON object; the command's own data lie in a field that carries its name.
 */

/** The fields that a service reads; a caller may add more. */
export interface RequestHeader extends Fields {
  cmd: number;
  /** The account, where a command names one. */
  uin?: string;
  appid: number;
  language?: string;
  env_id?: string;
}

export interface RequestEnvelope {
  req_header: string;
  req_body: string;
}

const requestField = (name: string) => `.harbel.${name}MsgReq_body`;
const answerField = (name: string) => `.harbel.${name}MsgRsp_body`;

export const commandPath = (protocol: string, name: string) => `/webapp/json/${protocol}/${name}`;

export function makeRequest(
  name: string,
  { cmd, uin, appid, ...header }: RequestHeader,
  data: object,
  extReqHead: Fields = {},
): RequestEnvelope {
  const versions = { major_version: 3, minor_version: 3, fix_version: 3, version: 3 };
  const user = uin !== undefined && { user_flag: 0 };
  return {
    req_header: JSON.stringify({ cmd, uin, appid, ...versions, ...user, ...header }),
    req_body: toJson({
      ReqMsg_body: {
        ext_req_head: {
          token_info: { token_type: 3, login_key_type: 1540 },
          language_info: { language_type: 2052 },
          ...extReqHead,
        },
        [requestField(name)]: data,
      },
    }),
  };
}

/** The address of a picture has nothing to escape, and JSON would look at each of its letters. */
function toJson(message: object): string {
  const aside = new PicturesAside();
  const putAside = (_name: string, part: unknown) => (typeof part === 'string' ? aside.putAllOf(part) : part);
  return aside.giveBack(JSON.stringify(message, putAside));
}

/** Answers nothing for what isn't a request of that name. */
export function readRequest(
  name: string,
  envelope: unknown,
): { header: RequestHeader; extReqHead: Fields; data: Fields } | undefined {
  if (!isRecord(envelope)) return undefined;
  const header = parseRecord(envelope.req_header);
  const message = parseRecord(envelope.req_body)?.ReqMsg_body;
  if (typeof header?.cmd !== 'number' || !isRecord(message)) return undefined;
  const data = message[requestField(name)];
  if (!isRecord(data)) return undefined;
  const extReqHead = isRecord(message.ext_req_head) ? message.ext_req_head : {};
  return { header: header as RequestHeader, extReqHead, data };
}

export const makeAnswer = (name: string, data: object) => ({
  data: {
    rsp_header: { retcode: 0, retmsg: '' },
    rsp_body: { RspMsg_body: { [answerField(name)]: data } },
  },
});

/** The command refuses in the header; a gateway before it does so at the top or directly in the data. */
export function makeFailure(code: number, message: string, place: 'header' | 'top' | 'data' = 'header') {
  if (place === 'top') return { ret: code, msg: message };
  if (place === 'data') return { data: { ret: code, msg: message } };
  return { data: { rsp_header: { retcode: code, retmsg: message }, rsp_body: { RspMsg_body: {} } } };
}

export type CommandAnswer =
  | { state: 'done'; data: Fields }
  | { state: 'refused'; code: number; message: unknown }
  /** Not an answer, or one with a field that the client can't rely on. */
  | { state: 'malformed'; field?: string };

export function readAnswer(name: string, envelope: unknown): CommandAnswer {
  if (!isRecord(envelope)) return { state: 'malformed' };
  if (isFailure(envelope.ret)) return { state: 'refused', code: envelope.ret, message: envelope.msg };
  const { data } = envelope;
  if (!isRecord(data)) return { state: 'malformed' };
  const header = data.rsp_header;
  if (isRecord(header)) {
    const code = Number(header.retcode ?? 0);
    if (code !== 0) return { state: 'refused', code, message: header.retmsg };
  } else if (isFailure(data.ret)) {
    return { state: 'refused', code: data.ret, message: data.msg };
  }
  const message = isRecord(data.rsp_body) ? data.rsp_body.RspMsg_body : undefined;
  const answer = isRecord(message) ? (message[answerField(name)] ?? message) : {};
  if (!isRecord(answer)) return { state: 'malformed' };
  const field = findWrongField(answer);
  return field === undefined ? { state: 'done', data: answer } : { state: 'malformed', field };
}

const isFailure = (code: unknown): code is number => typeof code === 'number' && code !== 0;

function parseRecord(text: unknown): Fields | undefined {
  try {
    const value: unknown = JSON.parse(String(text));
    return isRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}
