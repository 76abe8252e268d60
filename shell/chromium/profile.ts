import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  statfsSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { isDeepStrictEqual } from 'node:util';

/** With less, the browser's workers die again and again, and web requests with them. */
const leastRoom = 16 * 1024 * 1024;

/**
 * Gets the browser's own data ready. While its disk is full, the browser has an empty profile in another place: what
 * pages keep there is forgotten with that run, and all else works.
 */
export function openProfile(wanted: string): string {
  mkdirSync(wanted, { recursive: true });
  const elsewhere = process.env.XDG_RUNTIME_DIR || tmpdir();
  const isMoved = !hasRoom(wanted) && hasRoom(elsewhere);
  const profile = isMoved ? mkdtempSync(path.join(elsewhere, 'harbel-browser-')) : wanted;
  if (isMoved) process.once('exit', () => rmSync(profile, { recursive: true, force: true }));
  prepareProfile(profile);
  return profile;
}

function hasRoom(folder: string): boolean {
  const { bavail, bsize } = statfsSync(folder);
  return bavail * bsize >= leastRoom;
}

const preferences = {
  // Neither "Save password?" nor a translation is ours to offer.
  credentials_enable_service: false,
  translate: { enabled: false },
  // Signing in happens in frames of other sites, and needs their cookies.
  profile: { cookie_controls_mode: 0 },
  // Addresses of the sign-in hold the session key.
  history: { saving_disabled: true },
};

/** Writes only what isn't so already: a full disk stops no browser that has run before. */
function prepareProfile(profile: string): void {
  const folder = path.join(profile, 'Default');
  mkdirSync(folder, { recursive: true });
  // The browser itself would end without a word.
  for (const place of [profile, folder]) accessSync(place, constants.R_OK | constants.W_OK | constants.X_OK);
  const file = path.join(folder, 'Preferences');
  const old = readPreferences(file);
  const wanted = merged(old, preferences);
  if (!isDeepStrictEqual(old, wanted)) replace(file, JSON.stringify(wanted));
  // The browser notes down what is typed and where frames lead; with a file in the folder's place it can't.
  // Its encryption has a key that everybody knows.
  for (const name of ['Sessions', 'Sessions_Encrypted']) {
    const place = statSync(path.join(folder, name), { throwIfNoEntry: false });
    if (!place?.isFile() || place.size) replace(path.join(folder, name), '');
  }
  keepCookiesInMemory(path.join(folder, 'Cookies'));
}

/** For the same reason. The browser would put a file back where one is missing, and take an empty folder away. */
function keepCookiesInMemory(database: string): void {
  const block = path.join(database, 'none');
  if (existsSync(block)) return;
  for (const file of [database, `${database}-journal`]) rmSync(file, { recursive: true, force: true });
  mkdirSync(block, { recursive: true });
}

/** Also a folder, or a file that another user left behind. */
function replace(place: string, text: string): void {
  const draft = `${place}.new`;
  writeFileSync(draft, text);
  if (statSync(place, { throwIfNoEntry: false })?.isDirectory()) rmSync(place, { recursive: true });
  renameSync(draft, place);
}

function readPreferences(file: string): object {
  try {
    return Object(JSON.parse(readFileSync(file, 'utf8')));
  } catch {
    return {}; // a new profile, or a file that the browser couldn't read either
  }
}

function merged(old: object, changes: object): object {
  const result: Record<string, unknown> = { ...old };
  for (const [name, value] of Object.entries(changes))
    result[name] = typeof value === 'object' ? merged(Object(result[name]), value) : value;
  return result;
}
