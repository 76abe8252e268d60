import { maskFileName } from '../maskFileName';
import { secretPairs, sensitiveWords } from '../sensitiveWords';
import { fileExtensions } from './events';

/** A text that is longer than this is read no further. */
const longest = 1000;

const scriptTags = /<\/?script[^>]*>?/gi;
const webAddresses = /\b(?:data:|(?!file:)[a-z][a-z\d+.-]*:\/\/)[^\s'"<>]*/gi;
const secrets = secretPairs(['safe_?token', ...sensitiveWords, 'upload_?ex', 'auth']);
/** From the first quote to the last on its line: a path may have apostrophes, too. */
const quotedPaths = /(?<![\p{L}\p{N}])(['"`])(?=[^'"`\n]*[\\/])[^\n]*\1/gu;
/** Our own texts put names between these; engines quote what they could not read. */
const quotedNames =
  /(「[^」\n]*」|『[^』\n]*』|《[^》\n]*》|“[^”\n]*”|‘[^’\n]*’|"(?!\[\w+\]")[^"\n]*"|(?<![\p{L}\p{N}])'(?!(?:[\w$.-]+|\[\w+\])')[^'\n]*')/gu;
/** Of a text that was cut, the second quote may be missing. */
const openQuotes = /(?<![\p{L}\p{N}\]*])(["'「『《“‘])[^"'」』》”’\n]*$/gmu;
/** One with blanks goes on to its last separator. */
const rest = String.raw`(?:[^'"<>\n]*[\\/])?[^\s'"<>,;:)]*`;
const paths = new RegExp(
  String.raw`(?:file:\/\/|(?<![\w:])(?:[a-z]:[\\/]|\\\\|~?\/(?=[^\s/])))${rest}`,
  'giu',
);
const relativePaths = new RegExp(String.raw`[^\s'"<>()\[\]]{2,}[\\/](?=[^\s'"<>]{2})${rest}`, 'gu');
const fileNames = /[^\s'"<>:;,()[\]，。：；（）]*\.(?=\d*[a-z])[a-z\d]{1,5}(?![\p{L}\p{N}_])/giu;
/** Keys, sessions and codes that nobody has named. */
const randomRuns = /(?=[\w-]*\d)[\w-]{24,}/g;

/** A text without names, paths, addresses and secrets. The names that the caller knows go wherever they stand. */
export function withoutPrivateParts(text: string, names: readonly string[] = []): string {
  return names
    .flatMap(formsOf)
    .reduce((cleaned, name) => cleaned.replaceAll(name, mask(name)), text.slice(0, longest))
    .replace(scriptTags, '')
    .replace(webAddresses, '[url]')
    .replace(secrets, '[redacted]')
    .replace(quotedPaths, '$1[path]$1')
    .replace(quotedNames, quoted => `${quoted[0]}***${quoted.at(-1)}`)
    .replace(openQuotes, '$1***')
    .replace(paths, '[path]')
    .replace(relativePaths, '[path]')
    .replace(fileNames, mask)
    .replace(randomRuns, '[redacted]');
}

/** Of a stack trace: in which function it was, in which file, and at which place of it. */
const trailLine = /^(\s+at )([\w.$<># [\]]* \()?(.*?)((?::\d+)*)\)?$/;

/**
 * An error's text with its trail, in which own files are named below the application's folder. In other scripts than
 * ours there are only words of people and of our own screens, which the trail makes needless.
 */
export function withoutPrivateTrail(text: string, ownFolder: string): string {
  return text
    .split('\n')
    .slice(0, 40)
    .map(line => {
      const [, at, inside = '', file = '', place] = trailLine.exec(line) ?? [];
      if (at === undefined) return withoutPrivateParts(line).replace(/\P{ASCII}+/gu, '***');
      const own = file.replace(/^file:\/\//, '').replace(ownFolder, '');
      // A module may also be an address that holds its whole text.
      const named = /^(node:)?\w[\w./-]*$/.test(own) ? own : '[path]';
      return `${at}${inside}${named}${place}${inside && ')'}`;
    })
    .join('\n');
}

/** A failure as it may leave the machine: at most 64 characters, and none of an address. */
export const sanitizeErrorMessage = (text: string | undefined, names?: readonly string[]): string =>
  cut(withoutPrivateParts(text?.trim() ?? '', names), 64);

export const cut = (text: string, most: number): string =>
  text
    .replace(/[/\\?=]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, most)
    .trim();

/** Longer ones first. Of one or two letters, a name is in every other word. */
function formsOf(name: string): string[] {
  const stem = name.replace(/(?<=.)\.[^.]*$/, '');
  return [
    ...new Set([name, encodeURIComponent(name), encodeURI(name), stem, encodeURIComponent(stem)]),
  ].filter(form => form.length > 2 || /\P{ASCII}/u.test(form));
}

/** Only the ends of a long name in letters stay: in other scripts these are whole words. */
function mask(name: string): string {
  const [, extension = ''] = /\.([a-z\d]+)$/i.exec(name) ?? [];
  const isKnown = (fileExtensions as readonly string[]).includes(extension.toLowerCase());
  const masked = maskFileName(extension && !isKnown ? name.slice(0, -extension.length - 1) : name);
  return masked.replace(/\P{ASCII}+|%[\dA-Fa-f]{0,2}/gu, '');
}
