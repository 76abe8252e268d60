/**
 * Sorts and filters request addresses: they are cut for reports, told apart as API calls or static
 * assets, and checked against lists of wanted and ignored ones. Each function depends on its
 * arguments alone, except that a relative address takes its security from the page's protocol.
 */
const longestAddress = 2048;

export const withoutQuery = (address: string): string => address.split('?', 1)[0]!.slice(0, longestAddress);
export const queryOf = (address: string): string => address.split('?')[1] ?? '';

export const isSecure = (address: string): boolean =>
  address.startsWith('/') ? location.protocol === 'https:' : address.startsWith('https');

const staticEndings =
  /\.(json|js|css|jpe?g|png|svg|apng|webp|gif|bmp|mp[34]|ts|mpeg|wav|webm|ogg|flv|m3u8|ttf|woff2?|otf|eot|s?html?|wasm|atlas|pag)?$/i;
const staticTypes =
  /application\/(xhtml\+xml|xml|pdf|pkcs12|(x-)?javascript|ecmascript|vnd\.mspowerpoint|vnd\.apple\.mpegurl|ogg)|text\/(css|javascript)|image|audio|video/;

export type RequestType = 'api' | 'static';

export function getRequestType(
  address: string,
  contentType = '',
  handler?: (address: string) => unknown,
): RequestType {
  // A handler decides only by answering exactly 'api' or 'static'; anything else leaves it to the
  // patterns.
  const handled = handler?.(address);
  if (handled === 'api' || handled === 'static') return handled;
  // The ending is matched at the end, so the query goes first: /a.js?v=1 is tested as /a.js.
  return staticEndings.test(address.split('?', 1)[0]!) || staticTypes.test(contentType) ? 'static' : 'api';
}

const packedAddress = /^data:(image|text|application|font)\/.*;base64/;

export const isIgnoredUrl = (address: unknown, ignored: readonly string[]): boolean =>
  typeof address !== 'string' ||
  address === '' ||
  packedAddress.test(address.slice(0, 200)) ||
  ignored.some(part => part && address.includes(part));

/** Whole addresses, or patterns. */
export type AddressList = readonly (string | RegExp)[];

/**
 * Unlike test, search ignores lastIndex, so a pattern with the g flag gives the same answer on
 * repeated calls.
 */
const isListed = (list: AddressList, address: string) =>
  list.some(entry => (typeof entry === 'string' ? entry === address : address.search(entry) >= 0));

/** Without a list of what is wanted, all is. */
export const isWanted = (address: string, wanted?: unknown, ignored?: unknown): boolean =>
  !(Array.isArray(ignored) && isListed(ignored, address)) &&
  (wanted === undefined || (Array.isArray(wanted) && isListed(wanted, address)));
