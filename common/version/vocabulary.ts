export const DeployEnv = {
  Sit: 'SIT',
  Staging: 'STAGING',
  Canary: 'CANARY',
  Production: 'PRODUCTION',
} as const;
export type DeployEnv = (typeof DeployEnv)[keyof typeof DeployEnv];

export const UpdateChannel = {
  CheckUpdate: 'checkUpdate',
  PushUpdate: 'pushUpdate',
  Official: 'official',
  ForceUpdate: 'forceUpdate',
} as const;
export type UpdateChannel = (typeof UpdateChannel)[keyof typeof UpdateChannel];

export const ENV_ALLOWED_UPDATE_CHANNELS: Record<DeployEnv, UpdateChannel[]> = {
  SIT: [],
  STAGING: [],
  CANARY: ['checkUpdate', 'pushUpdate', 'official'],
  PRODUCTION: ['checkUpdate', 'pushUpdate', 'forceUpdate'],
};

export const ReleaseKind = { Installer: 'installer', Update: 'update' } as const;

/** Where each kind of build is offered. */
export const profileMapping = {
  sit: { env: 'SIT', channel: 'dev', buildTrack: 'dev' },
  staging: { env: 'STAGING', channel: 'dev', buildTrack: 'dev' },
  canary: { env: 'CANARY', channel: 'canary', buildTrack: 'canary' },
  production: { env: 'PRODUCTION', channel: 'stable', buildTrack: 'stable' },
} as const;
export type BuildProfile = keyof typeof profileMapping;

const otherNames: Record<string, DeployEnv> = { TEST: 'SIT', PRE: 'STAGING', PROD: 'PRODUCTION' };

/** Nothing known gives an empty text. */
export function normalizeEnv(text?: string): DeployEnv | '' {
  const name = (text ?? '').trim().toUpperCase();
  const known = Object.values(DeployEnv).find(env => env === name);
  return known ?? (Object.hasOwn(otherNames, name) ? otherNames[name]! : '');
}
