/*
 * Compares a package's SHA-256 digest with the expected one. A missing or blank expectation gives
 * skipped before the actual digest is even looked at, so callers must tell that from passed.
 * Otherwise digestOf normalises both, and a malformed digest or a mismatch throws.
 */
import { PackageVerifyError } from './errors';

export type PackageCheck = { status: 'passed' } | { status: 'skipped'; reason: 'no-expected-hash' };

/** Whether a package is the one that the policy names, if it names any. */
export function verifyPackageHash(actual: string, expected: string | undefined): PackageCheck {
  if (!expected?.trim()) return { status: 'skipped', reason: 'no-expected-hash' };
  const wanted = digestOf(expected, '服务端下发的期望哈希');
  const found = digestOf(actual, '安装包实际哈希');
  if (!areSame(wanted, found)) {
    // Shortened for the message only: digests that differ later on look alike in it.
    const [first, second] = [wanted.slice(0, 12), found.slice(0, 12)];
    throw new PackageVerifyError(`安装包哈希校验失败：期望 ${first}…，实际 ${second}…`);
  }
  return { status: 'passed' };
}

function digestOf(text: string, label: string): string {
  // Surrounding spaces and upper case are allowed for, so they don't count as a mismatch.
  const digest = text.trim().toLowerCase();
  if (!/^[\da-f]{64}$/.test(digest)) {
    throw new PackageVerifyError(`${label} 不是合法的 SHA-256 十六进制摘要（期望 64 位小写 hex）`);
  }
  return digest;
}

/** Takes as long wherever the first difference is. */
function areSame(a: string, b: string): boolean {
  // A differing bit, once set, stays set, so 0 remains only if the lengths and all characters
  // agree.
  let difference = a.length ^ b.length;
  for (let at = 0; at < a.length; at++) difference |= a.charCodeAt(at) ^ b.charCodeAt(at);
  return difference === 0;
}
