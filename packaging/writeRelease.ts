import {
  createHash,
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  type KeyObject,
  sign,
} from 'node:crypto';
import {
  createWriteStream,
  existsSync,
  mkdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { ZipFile } from 'yazl';
import type { BuildInfo } from '../main/update/updater/Installation';
import { manifestName, type Release } from '../main/update/updater/releaseManifest';

/** By its path in the package. */
export type PackedFile = { name: string } & (
  | { from: string; content?: undefined }
  | { content: string; from?: undefined }
);

interface ReleaseParts {
  version: string;
  commit: string;
  notes: string;
  files: PackedFile[];
  key: KeyObject;
  into: string;
}

/** The same files always give the same package. */
const packedAt = new Date(2000, 0, 1);

/** Packs a client and signs what belongs to the package. */
export async function writeRelease({
  version,
  commit,
  notes,
  files,
  key,
  into,
}: ReleaseParts): Promise<Release> {
  const updateKey = createPublicKey(key).export({ type: 'spki', format: 'der' }).toString('base64');
  const build: BuildInfo = { version, commit, updateKey };
  const all: PackedFile[] = [...files, { name: 'app.json', content: `${JSON.stringify(build)}\n` }];

  rmSync(into, { recursive: true, force: true });
  mkdirSync(into, { recursive: true });
  const file = `harbel-${version}-${process.platform}-${process.arch}.zip`;
  const target = path.join(into, file);
  const zip = new ZipFile();
  let unpackedSize = 0;
  for (const { name, from, content } of all) {
    const options = { mtime: packedAt, compressionLevel: 1 };
    if (from === undefined) {
      zip.addBuffer(Buffer.from(content), name, { ...options, mode: 0o100644 });
      unpackedSize += Buffer.byteLength(content);
    } else {
      const { mode, size } = statSync(from);
      zip.addFile(from, name, { ...options, mode: mode & 0o100 ? 0o100755 : 0o100644 });
      unpackedSize += size;
    }
  }
  zip.end();
  await pipeline(zip.outputStream, createWriteStream(target));

  const release: Release = {
    version,
    platform: process.platform,
    arch: process.arch,
    file,
    size: statSync(target).size,
    unpackedSize,
    sha256: createHash('sha256').update(readFileSync(target)).digest('hex'),
    releaseDate: new Date().toISOString(),
    releaseNotes: notes,
  };
  writeManifest(release, key, into);
  return release;
}

export function writeManifest(content: Release, key: KeyObject, into: string): void {
  const release = JSON.stringify(content);
  const signature = sign(null, Buffer.from(release), key).toString('base64');
  writeFileSync(path.join(into, manifestName), `${JSON.stringify({ release, signature }, undefined, 1)}\n`);
}

/** Whoever has this file can sign updates for all clients that were built with it. */
export function releaseKey(file: string): KeyObject {
  if (!existsSync(file)) {
    const { privateKey } = generateKeyPairSync('ed25519');
    mkdirSync(path.dirname(file), { recursive: true });
    writeFileSync(file, privateKey.export({ type: 'pkcs8', format: 'pem' }), { mode: 0o600, flag: 'wx' });
  }
  return createPrivateKey(readFileSync(file));
}
