// Builds what changed since the last build, and nothing while nothing did: a running client loads some of its
// files late, and would miss them after a needless build.
import { createHash } from 'node:crypto';
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { withLock } from './lock.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const dist = path.join(root, 'dist');
const stamps = path.join(root, '.cache/build');

const { version } = JSON.parse(readFileSync(path.join(root, 'package.json'), 'utf8'));

const define = { __APP_VERSION__: JSON.stringify(version) };

/** Each target lands in `dist/<name>`; a change below one of its sources builds it anew. */
const targets = [
  {
    name: 'main',
    sources: ['main', 'engine', 'shell', 'bridge', 'common'],
    make: out => buildHost('main/index.ts', out),
  },
  {
    name: 'player',
    sources: ['main/player', 'shell/loopback.ts', 'engine/trustedCertificates.ts'],
    make: out => node('main/player/program/index.ts', out),
  },
  { name: 'cloud', sources: ['cloud', 'common', 'engine'], make: cloud },
  { name: 'bridge', sources: ['bridge', 'common'], make: out => pageScript('bridge/pageScript.ts', out) },
  { name: 'shell', sources: ['shell', 'resources/look'], make: shellPages },
  {
    name: 'renderer',
    sources: ['renderer', 'bridge', 'common', 'resources/look'],
    make: out => pages('renderer', out, ['gallery.html']),
  },
  {
    name: 'resources',
    sources: ['resources'],
    make: out => cpSync(path.join(root, 'resources'), out, { recursive: true }),
  },
];

export async function build() {
  mkdirSync(stamps, { recursive: true });
  await withLock(path.join(stamps, 'lock'), async () => {
    const stale = targets.filter(target => !isFresh(target));
    if (!stale.length) return;
    console.log(`building ${stale.map(target => target.name).join(', ')}`);
    await Promise.all(stale.map(buildTarget));
  });
}

const stampFile = target => path.join(stamps, target.name);

function isFresh(target) {
  const stamp = stampFile(target);
  return (
    existsSync(path.join(dist, target.name)) &&
    existsSync(stamp) &&
    readFileSync(stamp, 'utf8') === sourceStamp(target)
  );
}

async function buildTarget(target) {
  const stamp = sourceStamp(target);
  const draft = path.join(dist, `.${target.name}.new`);
  rmSync(draft, { recursive: true, force: true });
  mkdirSync(draft, { recursive: true });
  await target.make(draft);
  const out = path.join(dist, target.name);
  rmSync(out, { recursive: true, force: true });
  renameSync(draft, out);
  writeFileSync(stampFile(target), stamp);
}

/** Names, sizes and times of all sources of a target, as one short text. */
function sourceStamp(target) {
  const hash = createHash('sha1');
  const walk = file => {
    const about = statSync(file);
    if (about.isDirectory()) for (const name of readdirSync(file).sort()) walk(path.join(file, name));
    else if (!/\.test\.tsx?$/.test(file)) hash.update(`${file} ${about.size} ${about.mtimeMs}\n`);
  };
  for (const source of [...target.sources, 'scripts/build.mjs', 'package-lock.json']) {
    const file = path.join(root, source);
    if (existsSync(file)) walk(file);
  }
  return hash.digest('hex');
}

async function vite(config) {
  const { build: run } = await import('vite');
  await run({ configFile: false, logLevel: 'warn', define, ...config });
}

/** A program that has the host's parts in it. */
export function buildHost(entry, out) {
  return node(entry, out, [...workersOf('engine'), ...workersOf('main')]);
}

/** The scripts that run in threads: any file that ends with "Worker.ts". */
const workersOf = folder =>
  readdirSync(path.join(root, folder), { recursive: true })
    .filter(name => name.endsWith('Worker.ts'))
    .map(name => [path.basename(name, '.ts'), path.join(folder, name)]);

/** The scripts of all threads, without a program around them. */
export const buildThreads = out => scripts(['engine', 'main', 'cloud'].flatMap(workersOf), out);

/** A program for Node. */
const node = (entry, outDir, workers = []) => scripts([['index', entry], ...workers], outDir);

/** Packages stay where they are installed. */
function scripts(files, outDir) {
  return vite({
    root,
    ssr: { external: true },
    build: {
      ssr: true,
      outDir,
      emptyOutDir: false,
      target: 'node20',
      minify: false,
      sourcemap: true,
      rolldownOptions: {
        input: Object.fromEntries(files.map(([name, file]) => [name, path.join(root, file)])),
        output: { entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' },
      },
    },
  });
}

async function cloud(out) {
  await node('cloud/index.ts', out, [...workersOf('cloud'), ...workersOf('engine/hash')]);
  for (const folder of ['seed', 'pages']) {
    cpSync(path.join(root, 'cloud', folder), path.join(out, folder), { recursive: true });
  }
}

/** A script that is put into pages as one text. */
function pageScript(entry, outDir) {
  const name = path.basename(entry, '.ts');
  return vite({
    root,
    build: {
      outDir,
      emptyOutDir: false,
      minify: false,
      rolldownOptions: {
        input: { [name]: path.join(root, entry) },
        output: { format: 'iife', entryFileNames: '[name].js' },
      },
    },
  });
}

/** A page is first drawn when its script has run: a light frame would flash in a dark window. */
const drawnWhenReady = {
  name: 'drawn-when-ready',
  transformIndexHtml: {
    order: 'post',
    handler: html => html.replace('<script type="module"', '<script type="module" blocking="render"'),
  },
};

async function pages(folder, outDir, left = []) {
  const folderPath = path.join(root, folder);
  const input = readdirSync(folderPath).filter(name => name.endsWith('.html') && !left.includes(name));
  const { default: react } = await import('@vitejs/plugin-react');
  await vite({
    root: folderPath,
    base: './',
    publicDir: false,
    plugins: [react(), drawnWhenReady],
    build: {
      outDir,
      emptyOutDir: false,
      chunkSizeWarningLimit: 4096,
      rolldownOptions: { input: input.map(name => path.join(folderPath, name)) },
    },
  });
}

async function shellPages(outDir) {
  await pages('shell/page', outDir);
  await pageScript('shell/page/runtime.ts', outDir);
  const extension = path.join(outDir, 'extension');
  cpSync(path.join(root, 'shell/extension'), extension, { recursive: true });
  nameWorkerByContent(extension);
}

/** A profile keeps the extension's worker for good under its first address, so changed code needs another name. */
function nameWorkerByContent(extension) {
  const worker = path.join(extension, 'worker.js');
  const name = `worker-${createHash('sha1').update(readFileSync(worker)).digest('hex').slice(0, 12)}.js`;
  renameSync(worker, path.join(extension, name));
  const manifestFile = path.join(extension, 'manifest.json');
  const manifest = JSON.parse(readFileSync(manifestFile, 'utf8'));
  manifest.background.service_worker = name;
  writeFileSync(manifestFile, JSON.stringify(manifest));
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await build();
