import { type Config, type ConfigChanges, defaultCloudPort, makeConfig } from '../common/config';

/** The configuration of this process: the defaults, with the values of VD_CONFIG (JSON) in their place. */
export const config: Config = makeConfig(Number(process.env.VD_CLOUD_PORT) || defaultCloudPort, {
  commit: process.env.VD_COMMIT ?? '',
  ...(JSON.parse(process.env.VD_CONFIG || '{}') as ConfigChanges),
});
