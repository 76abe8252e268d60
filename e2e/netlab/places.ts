import type { NetDiagConfig } from '../../common/config';

/**
 * home 192.168.50.2 ── 192.168.50.1 router 203.0.113.1 ── the pretend internet: the product, others, name servers
 */
export const addresses = {
  home: '192.168.50.2',
  homeRouter: '192.168.50.1',
  outerRouter: '203.0.113.1',
  product: '203.0.113.10',
  outside: '203.0.113.20',
  /** Somebody's who has nothing to do with any of them. */
  stranger: '203.0.113.66',
  /** The one that the home uses, and two public ones. */
  names: ['203.0.113.53', '203.0.113.54', '203.0.113.55'],
} as const;

export const addresses6 = {
  home: '2001:db8:50::2',
  homeRouter: '2001:db8:50::1',
  /** By which homes know it. */
  homeRouterLink: 'fe80::1',
  outerRouter: '2001:db8:113::1',
  product: '2001:db8:113::10',
  outside: '2001:db8:113::20',
  names: '2001:db8:113::53',
} as const;

export const ports = { proxy: 8080, signInPage: 8081, secureSignInPage: 8443 };
export const proxyLogin = { username: 'anna', password: 'sesame' };

/** What the client is told of this internet. The speed tests stay with the local cloud. */
export const netdiag: Partial<NetDiagConfig> = {
  target: 'https://www.harbel.test',
  services: {
    web: 'https://www.harbel.test',
    user: 'https://user.harbel.test',
    yelk: 'https://graph.outside.test',
    qrCode: 'https://qr.harbel.test',
    download: 'https://download.harbel.test',
    documents: 'https://docs.harbel.test',
  },
  publicResolvers: [addresses.names[1], addresses.names[2]],
  portals: ['http://first.outside.test/portal', 'http://second.outside.test/portal'],
};
