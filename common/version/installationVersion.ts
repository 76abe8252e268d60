/**
 * Recognises version strings and puts them in order. compareInstallation validates both, has
 * partsOf split them, compares up to four core numbers and turns to the pre-release parts only
 * when those tie. Numbers stay texts throughout, so long ones lose no digits.
 */
const number = '(?:0|[1-9]\\d*)';
const identifiers = '[\\dA-Za-z-]+(?:\\.[\\dA-Za-z-]+)*';
const fourParts = new RegExp(`^${number}(?:\\.${number}){3}$`);
/**
 * The only capturing group is the pre-release, which isInstallationVersion goes on to check.
 */
const semantic = new RegExp(`^${number}(?:\\.${number}){2}(?:-(${identifiers}))?(?:\\+${identifiers})?$`);

/** Four numbers, such as 6.1.0.96, or a semantic version. */
export function isInstallationVersion(value: unknown): value is string {
  if (typeof value !== 'string') return false;
  if (fourParts.test(value)) return true;
  const found = semantic.exec(value);
  // A numeric part may not start with a zero: rc.01 is refused, while rc.0 and rc.0a pass.
  return found !== null && !(found[1] ?? '').split('.').some(part => /^0\d+$/.test(part));
}

/** −1, 0 or 1, as the first is older than the second, the same or newer. */
export function compareInstallation(a: string, b: string): number {
  if (!isInstallationVersion(a) || !isInstallationVersion(b)) throw new Error('invalid installation version');
  const [first, second] = [partsOf(a), partsOf(b)];
  for (let at = 0; at < 4; at++) {
    const order = compareNumbers(first.core[at] ?? '0', second.core[at] ?? '0');
    if (order) return order;
  }
  // A version without a pre-release is the newer: for 1.0.0-alpha and 1.0.0 this gives the sign of
  // 0 − 1. If neither has one, the result is 0.
  if (!first.preRelease.length || !second.preRelease.length) {
    return Math.sign(second.preRelease.length - first.preRelease.length);
  }
  return comparePreReleases(first.preRelease, second.preRelease);
}

/** False also when one of them is no version. */
export const isOlderVersion = (a: string, b: string): boolean =>
  isInstallationVersion(a) && isInstallationVersion(b) && compareInstallation(a, b) < 0;

function partsOf(version: string) {
  // Build metadata goes first, as it may contain dashes itself. Only the first dash ends the core;
  // the others are put back, so 1.0.0-a-b has the pre-release a-b.
  const [core = '', ...rest] = version.replace(/\+.*/, '').split('-');
  return { core: core.split('.'), preRelease: rest.join('-').split('.').filter(Boolean) };
}

function comparePreReleases(a: string[], b: string[]): number {
  for (const [at, first] of a.entries()) {
    const second = b[at];
    // All parts so far were equal, so the longer list is newer: alpha.1 comes after alpha.
    if (second === undefined) return 1;
    const order = compareIdentifiers(first, second);
    if (order) return order;
  }
  return a.length < b.length ? -1 : 0;
}

const isNumber = (text: string) => /^\d+$/.test(text);

function compareIdentifiers(a: string, b: string): number {
  // Numbers are ordered by length first, which puts 2 before 11.
  if (isNumber(a) && isNumber(b)) return compareNumbers(a, b);
  // A number ranks below a word, so alpha.1 comes before alpha.beta.
  if (isNumber(a) !== isNumber(b)) return isNumber(a) ? -1 : 1;
  return compareTexts(a, b);
}

/** Of any length, so as texts. */
const compareNumbers = (a: string, b: string): number => Math.sign(a.length - b.length) || compareTexts(a, b);

const compareTexts = (a: string, b: string): number => (a === b ? 0 : a < b ? -1 : 1);
