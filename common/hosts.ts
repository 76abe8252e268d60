/** The domain itself or a name below it; "myharbel.com" isn't within "harbel.com". */
export const isWithinDomain = (host: string, domain: string): boolean => `.${host}`.endsWith(`.${domain}`);

/**
 * Names of this machine, where the local cloud lives. It speaks http, and browsers hold that as safe as https there:
 * wherever an address of the product must be https, http to such a host will do.
 */
export const isLocalHost = (host: string): boolean => isWithinDomain(host, 'localhost');

export const isSecureAddress = ({ protocol, hostname }: { protocol: string; hostname: string }): boolean =>
  protocol === 'https:' || (protocol === 'http:' && isLocalHost(hostname));
