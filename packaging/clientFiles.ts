import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import path from 'node:path';
import { launcherFile } from '../main/update/updater/Installation';
import type { PackedFile } from './writeRelease';

const rooms = ['main', 'player', 'bridge', 'shell', 'renderer', 'resources'];
/** Only for installing the package that names it. */
const needless = ['prebuild-install'];

/**
 * What an installed client is made of: the built one without the cloud, its launcher, Node, and the packages that its
 * host loads.
 */
export function clientFiles(root: string): PackedFile[] {
  const dist = path.join(root, 'dist');
  const files = rooms.flatMap(room => filesBelow(path.join(dist, room), room));
  const loaded = new Set(
    files
      .filter(({ name }) => /^(main|player)\/.*\.js$/.test(name))
      .flatMap(({ from }) => packagesOf(readFileSync(from as string, 'utf8')))
      .filter(name => existsSync(path.join(root, 'node_modules', name))),
  );
  const packages = new Set<string>();
  for (const name of loaded) gather(name, root, root, packages);
  return [
    { name: 'bin/node', from: process.execPath },
    { name: launcherFile, from: path.join(root, 'packaging/harbel.sh') },
    { name: 'package.json', content: '{"type": "module"}\n' },
    ...files,
    ...[...packages].flatMap(folder => filesBelow(path.join(root, folder), folder).filter(isNeeded)),
  ];
}

/** Names of packages in a script's imports. */
const packagesOf = (script: string): string[] =>
  [...script.matchAll(/\b(?:from|import|require)\s*\(?\s*["'](@[^/"']+\/[^/"']+|[^./@"'][^/"']*)/g)].map(
    ([, name]) => name!,
  );

/** Adds the folder of a package, as seen from another, and those of all that it needs. */
function gather(name: string, from: string, root: string, packages: Set<string>): void {
  let above = from;
  while (!existsSync(path.join(above, 'node_modules', name, 'package.json'))) {
    if (above === root) return; // an optional one, for another system
    above = path.dirname(above);
  }
  const folder = path.join(above, 'node_modules', name);
  const relative = path.relative(root, folder);
  if (packages.has(relative)) return;
  packages.add(relative);
  const { dependencies, optionalDependencies } = JSON.parse(
    readFileSync(path.join(folder, 'package.json'), 'utf8'),
  );
  for (const needed of Object.keys({ ...dependencies, ...optionalDependencies })) {
    if (!needless.includes(needed)) gather(needed, folder, root, packages);
  }
}

/** Nothing that only people and compilers read; of the database, what was built. */
const isNeeded = ({ name }: PackedFile) =>
  !/\.(md|markdown|map|[cm]?ts|flow|yml)$/.test(name) &&
  (!name.startsWith('node_modules/better-sqlite3/') ||
    /^node_modules\/better-sqlite3\/(package\.json|lib\/.*|build\/Release\/better_sqlite3\.node)$/.test(
      name,
    ));

/** A package's own packages are gathered by themselves, and the gallery is for developers. */
function filesBelow(folder: string, name: string): PackedFile[] {
  return readdirSync(folder)
    .sort()
    .filter(each => each !== 'node_modules' && `${name}/${each}` !== 'renderer/gallery')
    .flatMap(each => {
      const from = path.join(folder, each);
      const below = `${name}/${each}`;
      return statSync(from).isDirectory() ? filesBelow(from, below) : [{ name: below, from }];
    });
}
