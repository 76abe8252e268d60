/** Under which the services store what belongs to versions. */
export const KeyUpdate = 'version/update/';
export const KeyShutdown = 'version/shutdown/';
export const KeyReleases = 'version/releases/';
export const KeyThrottle = 'version/throttle/';
export const KeyOfficial = 'version/official/';

/**
 * The prefix already ends in a slash, so x, y and z give version/update/x/y/z.
 */
export const UpdateKey = (a: string, b: string, c: string) => `${KeyUpdate}${a}/${b}/${c}`;
export const ShutdownKey = (a: string) => `${KeyShutdown}${a}`;
export const ReleasesKey = (a: string, b: string) => `${KeyReleases}${a}/${b}`;
export const ThrottleKey = (a: string, b: string) => `${KeyThrottle}${a}/${b}`;
export const OfficialKey = (a: string) => `${KeyOfficial}${a}`;

/**
 * Each prefix fills the first two segments, so version/releases/x/y gives x. A key with fewer than
 * three segments gives an empty text.
 */
export const productFromKey = (key: string): string => key.split('/')[2] ?? '';
