import type { Config } from '../../common/config';
import type { Stop } from '../../shell/signal';
import type { ShellSession } from '../../shell/types';

/** Pages that show inside the client speak its language, which needn't be the system's. */
export const speakLanguage = (session: ShellSession, config: Config, language: () => string): Stop =>
  session.hook({
    addresses: [
      `${config.tolvoAddress}/*`,
      `${config.yelkAddress}/*`,
      `${config.siteAddress}/feedback.html*`,
      `${config.siteAddress}/survey*`,
      `${config.siteAddress}/activity.html*`,
      // Not the documents themselves, which come in many parts.
      `http*://doc.${config.webDomain}*/page/*`,
    ],
    requestHeaders: () => ({ 'accept-language': language() }),
  });
