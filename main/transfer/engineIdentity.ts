import os from 'node:os';
import path from 'node:path';
import { applicationData } from '../userDataFolder';

const isMac = process.platform === 'darwin';
const platformTag = isMac ? 'MAC' : 'WPC';

/** What both engines are told of this client; `version` is "major.minor.patch". */
export function engineIdentity(version: string) {
  const [major, minor, patch] = version.split('.');
  return {
    osType: os.type(),
    osVersion: `${process.platform} ${os.release()}`,
    appVersion: `${platformTag}${major}.${minor}.1`,
    vez: `V1_${platformTag}_EHB_${major}.${minor}.${patch}_1_WEB_B`,
  };
}

/** For what the engines keep that belongs to no file of the user. */
export const engineFolder = (): string =>
  path.join(applicationData(), ...(isMac ? ['HarbelApp'] : ['Valdren', 'HarbelApp']));
