import { isIP } from 'node:net';
import type { Config } from '../../../common/config';
import type { CheckState, NetDiagCheckInfo } from '../../../common/netDiag';
import type { ProxyServer } from './parseProxyRule';
import { ownFamily } from './probes';

export interface CheckContext {
  target: URL;
  config: Pick<Config, 'webDomain' | 'netdiag'>;
  /** By which proxy the client reaches an address; "DIRECT", or rules divided by ";". */
  resolveProxy(url: string): Promise<string>;
  /** Asks an address as the client's own requests do, and answers the status. */
  fetchViaSession(url: string): Promise<number>;
  /** What earlier checks have found for later ones. */
  found: {
    systemIps: string[];
    /** What the system took to find them. */
    dnsMs: number;
    proxy: ProxyServer | null;
    hasGlobalV6: boolean;
    /** The hosts file has lines for our names. */
    isOverridden: boolean;
    clientOk: boolean;
  };
}

export interface CheckOutcome {
  state: Exclude<CheckState, 'pending' | 'running'>;
  summary: string;
  details?: string[];
  suggestion?: string;
  isCause?: boolean;
}

export interface NetDiagCheck extends NetDiagCheckInfo {
  /** Nobody waits longer. */
  timeoutMs: number;
  run(context: CheckContext): Promise<CheckOutcome>;
}

export const portOf = ({ port, protocol }: URL): number => Number(port) || (protocol === 'https:' ? 443 : 80);

/** The service's address in the family that this machine has; its name where the system has found no address. */
export const addressOf = ({ target, found: { systemIps } }: CheckContext): string =>
  systemIps.find(address => isIP(address) === ownFamily()) ?? systemIps[0] ?? target.hostname;

/**
 * Most checks connect without the proxy. Where one is set, that may well be forbidden, and only what the client's own
 * requests do counts.
 */
export const directFailureState = ({ found }: CheckContext) => (found.proxy ? 'warn' : 'fail');
export const proxyHint = ({ found }: CheckContext) =>
  found.proxy ? '（当前经系统代理上网，直连受限属预期，以「客户端网络栈请求」结果为准）' : '';
export const withoutProxy = ({ found }: CheckContext, suggestion: string) =>
  found.proxy ? undefined : suggestion;
