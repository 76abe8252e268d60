import type { LookupAddress, LookupAllOptions } from 'node:dns';
import { Resolver } from 'node:dns/promises';
import { readFile } from 'node:fs/promises';
import { isIPv4 } from 'node:net';
import path from 'node:path';
import { promisify } from 'node:util';
import { lookupAsBrowsers } from '../../../shell/loopback';
import { explainError } from '../explainError';
import { type CheckContext, type CheckOutcome, portOf } from './check';
import { findHostsOverrides } from './findHostsOverrides';
import { isPrivateAddress } from './isPrivateAddress';
import { ownFamily, tcpConnectTime } from './probes';
import { shakeHands } from './shakeHands';
import { withTimeout } from './withTimeout';

const lookupAll = promisify(lookupAsBrowsers) as unknown as (
  host: string,
  options: LookupAllOptions,
) => Promise<LookupAddress[]>;

/** As all programs of this machine find it. */
export const findAddresses = (host: string, ms: number, family?: 4 | 6) =>
  withTimeout(lookupAll(host, { all: true, family }), ms, '解析');

const resolverNames = ['公共 DNS', '阿里 DNS'];
const publicResolvers = ({ config }: CheckContext) => config.netdiag.publicResolvers.join(' / ');

export async function checkDnsServers(context: CheckContext): Promise<CheckOutcome> {
  // A new one reads the settings anew: the machine may be in another network by now.
  const servers = new Resolver().getServers();
  if (!servers.length) {
    return {
      state: 'fail',
      summary: '未配置 DNS 服务器',
      suggestion: `在网络设置中配置 DNS（如 ${publicResolvers(context)}）`,
    };
  }
  return {
    state: 'ok',
    summary: `${servers.length} 个 DNS 服务器`,
    details: servers.map(server => `DNS：${server}`),
  };
}

export async function checkSystemDns(context: CheckContext): Promise<CheckOutcome> {
  const { target, found } = context;
  const began = performance.now();
  let addresses: LookupAddress[];
  try {
    addresses = await findAddresses(target.hostname, 8000);
  } catch (error) {
    return {
      state: 'fail',
      summary: `域名解析失败：${explainError(error)}`,
      suggestion: `更换 DNS（如 ${publicResolvers(context)}），或检查网络连接`,
    };
  }
  const ms = Math.round(performance.now() - began);
  found.dnsMs = ms;
  found.systemIps = addresses.map(({ address }) => address);
  const details = [...addresses.map(({ address, family }) => `${address}（IPv${family}）`), `耗时：${ms} ms`];
  if (found.systemIps.every(isPrivateAddress)) {
    return {
      state: 'warn',
      summary: `解析到非公网地址 ${found.systemIps.join(', ')}`,
      details,
      suggestion: '检查 hosts 文件，或代理软件的 Fake-IP / TUN 模式；若无法访问Harbel请移除相关配置',
    };
  }
  if (ms > 1000) {
    return {
      state: 'warn',
      summary: `解析成功但较慢（${ms} ms）`,
      details,
      suggestion: `DNS 服务器响应慢，可更换为 ${publicResolvers(context)}`,
    };
  }
  return { state: 'ok', summary: `解析成功（${ms} ms）`, details };
}

export async function checkHostsFile({ target, config, found }: CheckContext): Promise<CheckOutcome> {
  const file =
    process.platform === 'win32'
      ? path.join(process.env.SystemRoot || 'C:\\Windows', 'System32\\drivers\\etc\\hosts')
      : '/etc/hosts';
  let text: string;
  try {
    text = await readFile(file, 'utf8');
  } catch (error) {
    return { state: 'skip', summary: `无法读取 hosts 文件：${explainError(error)}`, details: [file] };
  }
  const lines = findHostsOverrides(text, target.hostname, config.webDomain);
  found.isOverridden = lines.length > 0;
  if (!lines.length) return { state: 'ok', summary: '未发现Harbel相关的 hosts 覆盖', details: [file] };
  return {
    state: 'warn',
    summary: `hosts 文件中有 ${lines.length} 条Harbel相关条目`,
    details: [file, ...lines],
    suggestion: '如非刻意配置，删除这些条目后重试（hosts 会让域名指向错误地址）',
  };
}

async function askResolver(server: string, host: string): Promise<string[]> {
  const resolver = new Resolver({ timeout: 3000, tries: 1 });
  resolver.setServers([server]);
  return resolver.resolve4(host);
}

const limitMs = 4000;

/** Whether the target's own server answers there, whatever name servers say. */
async function isServedAt(host: string, target: URL): Promise<boolean> {
  const port = portOf(target);
  if (target.protocol !== 'https:') return (await tcpConnectTime(host, port, limitMs)) !== null;
  return shakeHands({ host, port, name: target.hostname }, limitMs).then(
    ({ refusal }) => !refusal,
    () => false,
  );
}

export async function checkPublicDns(context: CheckContext): Promise<CheckOutcome> {
  const { target, config, found } = context;
  const servers = config.netdiag.publicResolvers;
  const began = performance.now();
  let quickestMs = Infinity;
  const answers = await Promise.allSettled(
    servers.map(async server => {
      const addresses = await askResolver(server, target.hostname);
      quickestMs = Math.min(quickestMs, Math.round(performance.now() - began));
      return addresses;
    }),
  );
  const known = new Set(answers.flatMap(answer => (answer.status === 'fulfilled' ? answer.value : [])));
  const ofSystem = found.systemIps.filter(address => isIPv4(address));
  const details = [
    ...answers.map((answer, index) => {
      const said = answer.status === 'fulfilled' ? answer.value.join(', ') : explainError(answer.reason);
      return `${resolverNames[index]}（${servers[index]}）：${said}`;
    }),
    `系统 DNS：${ofSystem.join(', ') || '（无结果）'}`,
  ];
  if (!known.size && ownFamily() === 6) {
    return { state: 'skip', summary: '公共 DNS 仅支持 IPv4，本机没有 IPv4 网络', details };
  }
  if (!known.size) {
    return { state: 'warn', summary: '无法访问公共 DNS（UDP 53 可能被网络策略拦截）', details };
  }
  if (!ofSystem.length) {
    return {
      state: 'fail',
      summary: '系统 DNS 解析失败，公共 DNS 可正常解析',
      details,
      isCause: true,
      suggestion: `本地 DNS 故障：将 DNS 改为 ${publicResolvers(context)}`,
    };
  }
  if (ofSystem.some(address => known.has(address))) {
    // On a slow line all are.
    if (found.dnsMs > 1000 && quickestMs < found.dnsMs / 2) {
      return {
        state: 'warn',
        summary: `系统 DNS 比公共 DNS 慢得多（${found.dnsMs} ms / ${quickestMs} ms）`,
        details,
        isCause: true,
        suggestion: `将 DNS 改为 ${publicResolvers(context)}`,
      };
    }
    return { state: 'ok', summary: '系统 DNS 与公共 DNS 结果一致', details };
  }
  const isAnyServed = async (addresses: string[]) =>
    (await Promise.all(addresses.map(address => isServedAt(address, target)))).includes(true);
  const [isOurs, isKnownOurs] = await Promise.all([isAnyServed(ofSystem), isAnyServed([...known])]);
  if (!isOurs && isKnownOurs) {
    return {
      state: 'fail',
      summary: `域名被指向错误的地址 ${ofSystem.join(', ')}`,
      details,
      isCause: true,
      suggestion: found.isOverridden
        ? '删除 hosts 文件中的Harbel相关条目后重试'
        : `DNS 可能被劫持：将 DNS 改为 ${publicResolvers(context)}；使用代理软件时，检查其 Fake-IP / TUN 模式`,
    };
  }
  if (ofSystem.every(isPrivateAddress)) {
    return {
      state: 'warn',
      summary: '系统解析结果为非公网地址，与公共 DNS 不一致',
      details,
      suggestion: '可能存在 DNS 劫持 / hosts 覆盖 / 代理 Fake-IP，参见上方两项',
    };
  }
  return { state: 'ok', summary: '结果存在差异（CDN 就近调度所致，通常正常）', details };
}
