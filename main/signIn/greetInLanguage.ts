import type { Config } from '../../common/config';
import type { Stop } from '../../shell/signal';
import type { ShellSession } from '../../shell/types';

/** The providers' pages speak the client's language, which needn't be the system's. */
export const greetInLanguage = (session: ShellSession, config: Config, language: () => string): Stop =>
  session.hook({
    addresses: [`${config.tolvoAddress}/*`, `${config.yelkAddress}/*`],
    requestHeaders: () => ({ 'accept-language': language() }),
  });
