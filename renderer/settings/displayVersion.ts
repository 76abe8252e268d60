import '../../bridge/page/globals';

/** The version with the beginning of the commit, for who reports a fault. */
export const displayVersion = (version: string, commit = vdBuild.commit): string =>
  /^[0-9a-f]{40}$/i.test(commit) ? `${version} (${commit.slice(0, 7).toLowerCase()})` : version;
