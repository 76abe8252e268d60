import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** What a person has to do before we can go on; shown without a stack trace. */
export class Missing extends Error {}

/** The programs that the client or its tests call, with the Debian package that brings each; a path is a file of it. */
const programs = {
  chromium: 'chromium',
  xclip: 'xclip',
  Xvfb: 'xvfb',
  'xvfb-run': 'xvfb',
  xauth: 'xauth',
  openbox: 'openbox',
  xdotool: 'xdotool',
  'dbus-run-session': 'dbus',
  gio: 'libglib2.0-bin',
  mpv: 'mpv',
  '7zz': '7zip',
  pdftohtml: 'poppler-utils',
  mousepad: 'mousepad',
  lowriter: 'libreoffice-writer',
  localc: 'libreoffice-calc',
  loimpress: 'libreoffice-impress',
  '/usr/lib/python3/dist-packages/uno.py': 'python3-uno',
  gimp: 'gimp',
  ip: 'iproute2',
  ping: 'iputils-ping',
  traceroute: 'traceroute',
  nft: 'nftables',
  certutil: 'libnss3-tools',
  openssl: 'openssl',
  python3: 'python3',
};

/** With which journeys edit files of the cloud. */
export const editors = [
  'mousepad',
  'lowriter',
  'localc',
  'loimpress',
  '/usr/lib/python3/dist-packages/uno.py',
  'gimp',
];

/** What the test network is made of, and what the diagnosis calls. */
export const networkTools = ['ip', 'ping', 'traceroute', 'nft', 'certutil', 'openssl', 'python3'];

const browserNames = ['chromium', 'chromium-browser', 'google-chrome'];

/** Brings the packages of the lock file, unless they are there already. */
export function installPackages() {
  const wanted = path.join(root, 'package-lock.json');
  const installed = path.join(root, 'node_modules/.harbel-lock');
  if (existsSync(installed) && readFileSync(installed, 'utf8') === readFileSync(wanted, 'utf8')) return;
  console.log('installing packages');
  const env = {
    npm_config_nodedir: headersFolder(),
    ...process.env,
    // With "production" npm would leave out the tools that build the client.
    NODE_ENV: 'development',
  };
  run(
    'npm',
    ['ci', '--no-audit', '--no-fund'],
    { cwd: root, env },
    'The packages could not be installed: see above.',
  );
  run('cp', [wanted, installed], {}, 'The packages could not be noted down as installed.');
}

/** Where some packages find what they are compiled with. They would look for it on the internet. */
function headersFolder() {
  const folder = path.resolve(process.execPath, '../..');
  return existsSync(path.join(folder, 'include/node')) ? folder : undefined;
}

/**
 * Brings system programs that are missing, and answers those that still are. Only root can install; others are told what
 * to type.
 */
export function installPrograms(names, { fonts = false, needed = names } = {}) {
  const findMissing = () => names.filter(name => !(name === 'chromium' ? findBrowser() : find(name)));
  const missing = findMissing();
  const packages = [...new Set(missing.map(name => programs[name]))];
  if (fonts && !hasChineseFonts()) packages.push('fonts-noto-cjk');
  if (!packages.length) return [];
  if (process.getuid?.() === 0 && find('apt-get')) {
    console.log(`installing ${packages.join(', ')}`);
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    const quiet = { env, stdio: ['ignore', 'ignore', 'inherit'] };
    spawnSync('apt-get', ['update', '-qq'], quiet);
    spawnSync('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages], quiet);
  }
  const still = findMissing();
  const left = still.filter(name => needed.includes(name));
  if (left.length) {
    const command = `apt install ${left.map(name => programs[name]).join(' ')}`;
    throw new Missing(
      `${left.join(', ')} is missing. Install it (on Debian: sudo ${command}), then start again.`,
    );
  }
  return still;
}

const findBrowser = () => process.env.VD_CHROMIUM || browserNames.find(find);

function find(program) {
  if (path.isAbsolute(program)) return existsSync(program);
  return (process.env.PATH ?? '').split(':').some(folder => folder && existsSync(path.join(folder, program)));
}

function hasChineseFonts() {
  const answer = spawnSync('fc-list', [':lang=zh-cn', 'family'], { encoding: 'utf8' });
  return Boolean(answer.stdout?.trim());
}

function run(command, args, options, failure) {
  const { status, error } = spawnSync(command, args, { stdio: 'inherit', ...options });
  if (error || status !== 0) throw new Missing(failure);
}
