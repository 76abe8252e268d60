import { createPublicKey, verify } from 'node:crypto';
import { isInstallationVersion } from '../../../common/version/installationVersion';

/** Lies beside the package. The updaters of other systems read theirs under such a name, too. */
export const manifestName = 'latest-linux.yml';

/** What the release key signs. */
export interface Release {
  version: string;
  platform: string;
  arch: string;
  /** The package's name, in the manifest's folder. */
  file: string;
  size: number;
  unpackedSize: number;
  sha256: string;
  releaseDate: string;
  releaseNotes: string;
}

/** Nothing of the release is read before its signature is checked. The key is public, in DER and base64. */
export function readManifest(text: string, updateKey: string): Release {
  const { release, signature } = Object(JSON.parse(text));
  const key = createPublicKey({ key: Buffer.from(updateKey, 'base64'), format: 'der', type: 'spki' });
  const isSigned =
    typeof release === 'string' &&
    typeof signature === 'string' &&
    verify(null, Buffer.from(release), key, Buffer.from(signature, 'base64'));
  if (!isSigned) throw new Error('更新清单签名无效');
  const read = JSON.parse(release) as Release;
  const isSound =
    isInstallationVersion(read.version) &&
    /^\w[\w.-]*$/.test(read.file) &&
    /^[\da-f]{64}$/.test(read.sha256) &&
    [read.size, read.unpackedSize].every(size => Number.isSafeInteger(size) && size > 0);
  if (!isSound) throw new Error('更新清单无法识别');
  return read;
}
