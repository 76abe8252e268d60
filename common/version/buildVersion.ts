/*
 * Composes version strings from a base of three numbers. deriveFullVersion checks the base and
 * appends a suffix chosen by profile, while deriveBuildVersion appends a fourth number instead.
 * Input that fails a check throws, so a malformed version is not returned.
 */
import { type BuildProfile, profileMapping } from './vocabulary';

/** What a build was made of. */
export interface BuildSource {
  gitSha: string;
  /** Eight digits. */
  date: string;
  branch?: string;
}

/**
 * 'feature/x y' becomes feature-x-y. Dashes at the ends go too, so a name made of slashes alone
 * comes out empty, which deriveVersionSuffix refuses.
 */
export const sanitizeBranch = (text = ''): string =>
  text.replace(/[^\dA-Za-z-]/g, '-').replace(/^-+|-+$/g, '');

export function deriveVersionSuffix(profile: BuildProfile, { gitSha, date, branch }: BuildSource): string {
  // An own key is required, so an inherited name such as toString doesn't pass as a profile.
  if (!Object.hasOwn(profileMapping, profile)) throw new Error('无效 profile');
  if (!/^[\da-f]{7,64}$/.test(gitSha) || !/^\d{8}$/.test(date))
    throw new Error('Invalid build source or date');
  // What follows a plus is ignored by compareInstallation, so two production builds of one base
  // compare as equal.
  if (profile === 'production') return `+${gitSha}`;
  if (profile !== 'sit') return `-${profile}.${date}.${gitSha}`;
  if (branch === undefined || branch === 'master') return `-sit.${gitSha}`;
  const name = sanitizeBranch(branch);
  if (!name) throw new Error('Invalid build branch');
  return `-branch.${name}.${gitSha}`;
}

const isBase = (text: string) => /^(0|[1-9]\d*)(\.(0|[1-9]\d*)){2}$/.test(text);

export function deriveFullVersion(base: string, profile: BuildProfile, source: BuildSource): string {
  if (!isBase(base)) throw new Error('Invalid base version');
  return base + deriveVersionSuffix(profile, source);
}

/** The version of an installed client. */
export function deriveBuildVersion(base: string, buildNumber: number): string {
  if (!isBase(base) || !Number.isSafeInteger(buildNumber) || buildNumber < 1) {
    throw new Error('Invalid iteration version or build number');
  }
  return `${base}.${buildNumber}`;
}
