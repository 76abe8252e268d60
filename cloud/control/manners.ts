import { type Fields, isRecord } from '../../common/isRecord';
import { answerFields } from '../../common/wire/answerFields';

/** Says a record of an answer in another way. */
type Manner = (fields: Fields) => Fields;

/** Changes the fields one by one. Nothing in the place of a value leaves the field out. */
const inEach =
  (change: (value: unknown, name: string) => unknown): Manner =>
  fields =>
    Object.fromEntries(
      Object.entries(fields)
        .map(([name, value]) => [name, change(value, name)])
        .filter(([, value]) => value !== undefined),
    );

const codes = new Set(['code', 'error_code', 'ret', 'retcode']);
const endings = new Set(['done', 'finish_flag']);
const kinds: Record<string, string> = answerFields;

const isEmpty = (value: unknown) => !value || (typeof value === 'object' && Object.keys(value).length === 0);

/** By the name of the one for https. */
const plainAddresses = {
  https_doc_url: 'http_doc_url',
  https_download_url: 'download_url',
  https_head_img_url: 'head_img_url',
  https_logo: 'logo',
  https_open_url: 'http_open_url',
  https_preview_url: 'preview_url',
  https_raw_url: 'raw_url',
};

/** Clients have to understand a service that answers in any of these ways. */
export const manners = {
  /** Whatever is empty, zero or false is left out. */
  terse: inEach((value, name) => (codes.has(name) || !isEmpty(value) ? value : undefined)),
  /** Nothing tells which page of a list is the last. */
  endUntold: inEach((value, name) => (endings.has(name) ? undefined : value)),
  /** No page is called the last. */
  noEnd: inEach((value, name) => (endings.has(name) ? (typeof value === 'number' ? 0 : false) : value)),
  /** Flags are numbers. Ids that are numbers are texts where they were numbers, and the other way round. */
  otherKinds: inEach((value, name) => {
    if (typeof value === 'boolean') return Number(value);
    if (!kinds[name]?.startsWith('id')) return value;
    return typeof value === 'number' ? String(value) : Number(value) || value;
  }),
  /** Each link has a speed limit, and no address is for https. */
  plainLinks(fields) {
    const said = { ...fields };
    for (const [secure, plain] of Object.entries(plainAddresses)) {
      const address = fields[plain] || fields[secure];
      if (address) Object.assign(said, { [plain]: address, [secure]: '' });
    }
    if (said.download_url) Object.assign(said, { org_speed: 500_000, speed_limit: 500_000 });
    return said;
  },
} satisfies Record<string, Manner>;

export type MannerName = keyof typeof manners;

/** For `JSON.parse`, which hands over the inner records first. */
export const saidIn = (name: MannerName) => (_name: string, value: unknown) =>
  isRecord(value) ? manners[name](value) : value;
