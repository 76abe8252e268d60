/**
 * Every address, host name and client id of the client, in one place, and limits that trials shorten. The defaults are
 * those of the local cloud on this machine; a real service's values replace them one by one.
 */
export interface Config {
  /** Its hosts get the account's cookies. */
  webDomain: string;
  /** Of the product's maker. Pictures may come from there, and the video player may open its addresses. */
  makerDomain: string;
  /** Where the service keeps files, and shows documents from, outside `webDomain`. Their subdomains count too. */
  storageHosts: string[];
  /** The product's web site, without a slash at its end. */
  siteAddress: string;
  supportAddress: string;
  /** The article on what becomes of accounts with more files than room. */
  storageRulesAddress: string;
  /** Signs a browser in to the site and leads it on. Without a slash at its end; empty where the site itself does it. */
  jumpAddress: string;
  /** Where the product trades a provider's sign-in for a session. */
  userAddress: string;
  /** The two providers' sign-in pages. */
  tolvoAddress: string;
  yelkAddress: string;
  /** A sign-in at Yelk leads through several hosts of this domain. */
  yelkDomain: string;
  /** The social space's page for posting a link. */
  ranvikShareAddress: string;
  /** The client's registration with the sign-in platform, sent with every request. */
  applicationId: string;
  /** The client's registrations at the two providers. */
  tolvoAppId: string;
  yelkAppId: string;
  /** Collector of usage beacons; pages may reach it, but it gets no cookies of the account. */
  beaconHost: string;
  /** The client's channel there: 11 digits and small letters. */
  beaconChannel: string;
  /** Collector of what became of transfers, and the client's topic there. Without an address nothing is sent. */
  telemetryAddress: string;
  telemetryTopic: string;
  /** Collector of errors and speed, for pages and host, and the client's product there; likewise. */
  crashReportAddress: string;
  crashReportProduct: string;
  crashReportAppKey: string;
  /** Collectors of what pages notice, by the kind of service. One address takes reports, one tells their rates. */
  pageCollectors: Record<PageCollectorKind, { url: string; whiteListUrl: string }>;
  /** Where the monitoring of pages reports its own failures. */
  monitoringTopic: string;
  /** Delivery of advertisements; likewise. */
  adsHost: string;
  /** Reports of actions on advertisements; likewise. */
  adReportHost: string;
  /** Where the two are asked, and the client's name there. */
  adsAddress: string;
  adReportAddress: string;
  adPageId: string;
  /** Hosts of preview pictures; their subdomains count too. Pictures from here are kept for 30 days. */
  previewPictureHosts: string[];
  /** Hosts of the two providers' avatars, and of thumbnails, which come in any size that is asked for. */
  avatarHosts: string[];
  thumbnailHosts: string[];
  /** Addresses whose requests are looked at for preview pictures. */
  previewPictureAddresses: string[];
  /** Says whether people on Windows may be asked to remove the client of the previous generation. */
  legacyPromptAddress: string;
  /** What the network diagnosis asks. */
  netdiag: NetDiagConfig;
  /** Says which version a client should run. */
  updatePolicyAddress: string;
  /** The key of the update-policy service's application. */
  updatePolicyAppKey: string;
  /** Updates come from these hosts and those below them. */
  updateHosts: string[];
  /** The releases for macOS and for all other systems. */
  releaseFolders: { mac: string; other: string };
  /** The video player's program; empty for the client's own. */
  playerProgram: string;
  /** When documents that other programs have open are looked at. */
  editWatch: WatchTimes;
  /** The state of the source that runs: a full commit id, or empty. */
  commit: string;
}

export type PageCollectorKind = 'pro' | 'test' | 'oa' | 'rum_cloud' | 'rum_pro_sgp';

/** In milliseconds. */
export interface WatchTimes {
  /** How often the folder is looked at. */
  pollMs: number;
  /** A file that stayed the same for so long is whole. */
  settleMs: number;
  /** How often the editor is looked for. */
  processCheckMs: number;
  /** How often a file is looked at that isn't watched. */
  lookMs: number;
}

/** Addresses of servers are origins, without a slash at their end. */
export interface NetDiagConfig {
  /** The origin that the checks look for. */
  target: string;
  services: Record<'web' | 'user' | 'yelk' | 'qrCode' | 'download' | 'documents', string>;
  /** Name servers of other providers, as an IPv4 address that may carry a port. */
  publicResolvers: [string, string];
  /** Pages of two system vendors that contain "Success" and "Microsoft Connect Test". */
  portals: [string, string];
  /** Large public files that can be read in parts; the first one that answers is measured. */
  mirrors: string[];
  /** Of another provider: sends as many bytes as are asked for, and takes any. */
  speedTest: string;
}

/** Of the group, single entries can be replaced, too. */
export type ConfigChanges = Partial<Omit<Config, 'netdiag'>> & { netdiag?: Partial<NetDiagConfig> };

export const defaultCloudPort = 8640;

export function makeConfig(cloudPort: number, { netdiag, ...replaced }: ConfigChanges = {}): Config {
  const outside = (host: string) => `http://${host}.outside.localhost:${cloudPort}`;
  const crashes = `http://krellog.localhost:${cloudPort}`;
  const pageCollector = { url: `${crashes}/rum/report`, whiteListUrl: `${crashes}/rum/config` };
  return {
    webDomain: 'harbel.localhost',
    makerDomain: 'valdren.localhost',
    storageHosts: [],
    siteAddress: `http://www.harbel.localhost:${cloudPort}`,
    supportAddress: `http://support.harbel.localhost:${cloudPort}`,
    storageRulesAddress: `http://support.harbel.localhost:${cloudPort}/storage-rules.html`,
    jumpAddress: '',
    userAddress: `http://user.harbel.localhost:${cloudPort}`,
    tolvoAddress: `http://open.tolvo.localhost:${cloudPort}`,
    yelkAddress: `http://graph.yelk.localhost:${cloudPort}`,
    yelkDomain: 'yelk.localhost',
    ranvikShareAddress: `http://share.ranvik.localhost:${cloudPort}/post`,
    applicationId: 'hb0123456789abcdef',
    tolvoAppId: 'tv0123456789abcdef',
    yelkAppId: '101234567',
    beaconHost: 'beacon.localhost',
    beaconChannel: '0a1b2c3d4e5',
    telemetryAddress: `http://tarrow.localhost:${cloudPort}/collect`,
    telemetryTopic: 'SDK-0123456789abcdef0123',
    crashReportAddress: `${crashes}/rum/report`,
    crashReportProduct: '0123456789',
    crashReportAppKey: '01234567-89ab-4def-8123-456789abcdef',
    pageCollectors: {
      pro: pageCollector,
      test: pageCollector,
      oa: pageCollector,
      rum_cloud: pageCollector,
      rum_pro_sgp: pageCollector,
    },
    monitoringTopic: 'SDK-fedcba98765432100123',
    adsHost: 'ads.localhost',
    adReportHost: 'reports.localhost',
    adsAddress: `http://ads.localhost:${cloudPort}/fetch`,
    adReportAddress: `http://reports.localhost:${cloudPort}/action`,
    adPageId: 'harbel_desktop',
    previewPictureHosts: ['thumb.harbel.localhost', 'thumb.tolvo.localhost', 'cover.pictures.localhost'],
    avatarHosts: ['avatar.tolvo.localhost', 'avatar.yelk.localhost'],
    thumbnailHosts: ['thumb.harbel.localhost', 'thumb.tolvo.localhost'],
    previewPictureAddresses: [
      'http://*.harbel.localhost:*/*',
      'http://*.tolvo.localhost:*/*',
      'http://*.pictures.localhost:*/*',
    ],
    netdiag: {
      target: `http://www.harbel.localhost:${cloudPort}`,
      services: {
        web: `http://www.harbel.localhost:${cloudPort}`,
        user: `http://user.harbel.localhost:${cloudPort}`,
        yelk: `http://graph.yelk.localhost:${cloudPort}`,
        qrCode: `http://open.tolvo.localhost:${cloudPort}`,
        download: `http://www.harbel.localhost:${cloudPort}`,
        documents: `http://doc.harbel.localhost:${cloudPort}`,
      },
      publicResolvers: [`127.0.0.1:${cloudPort}`, `127.0.0.1:${cloudPort}`],
      portals: [`${outside('portal-1')}/portal/1`, `${outside('portal-2')}/portal/2`],
      mirrors: [1, 2, 3, 4, 5, 6].map(each => `${outside(`mirror-${each}`)}/mirror/${each}`),
      speedTest: outside('speed'),
      ...netdiag,
    },
    legacyPromptAddress: `http://www.harbel.localhost:${cloudPort}/config/legacy-prompt.json`,
    updatePolicyAddress: `http://update.harbel.localhost:${cloudPort}`,
    updatePolicyAppKey: 'harbel-desktop',
    updateHosts: ['download.harbel.localhost', 'download.valdren.localhost'],
    releaseFolders: {
      mac: `http://download.harbel.localhost:${cloudPort}/client/mac`,
      other: `http://download.harbel.localhost:${cloudPort}/client/win`,
    },
    playerProgram: '',
    editWatch: { pollMs: 3000, settleMs: 2000, processCheckMs: 10_000, lookMs: 60_000 },
    commit: '',
    ...replaced,
  };
}
