import { networkInterfaces } from 'node:os';
import { runCommand } from '../../runCommand';
import { explainError } from '../explainError';
import { type CheckContext, type CheckOutcome, directFailureState, proxyHint, withoutProxy } from './check';
import { parseDefaultGateway, parsePingOutput } from './commandOutput';
import { isPrivateAddress } from './isPrivateAddress';
import { parseProxyRule } from './parseProxyRule';
import { httpProbe, ownFamily } from './probes';
import { toolPath } from './toolPath';

export async function checkInterfaces({ found }: CheckContext): Promise<CheckOutcome> {
  const addresses = Object.entries(networkInterfaces()).flatMap(([name, list = []]) =>
    list.filter(({ internal }) => !internal).map(({ address, family }) => ({ name, address, family })),
  );
  const details = addresses.map(({ name, address, family }) => `${name}: ${address}（${family}）`);
  found.hasGlobalV6 = addresses.some(
    ({ address, family }) => family === 'IPv6' && !isPrivateAddress(address),
  );
  if (!addresses.length) {
    return {
      state: 'fail',
      summary: '未检测到可用的网络连接',
      isCause: true,
      suggestion: '检查网线 / Wi-Fi 是否已连接，或网卡是否被禁用',
    };
  }
  if (!addresses.some(({ family }) => family === 'IPv4')) {
    return {
      state: 'warn',
      summary: '仅有 IPv6 地址，未获取到 IPv4 地址',
      details,
      suggestion: '检查 DHCP 是否正常，或尝试重新连接网络',
    };
  }
  return { state: 'ok', summary: `${details.length} 个活动地址`, details };
}

const routeCommands: Partial<Record<NodeJS.Platform, ['ip' | 'route', string[]]>> = {
  darwin: ['route', ['-n', 'get', 'default']],
  win32: ['route', ['print', '-4', '0.0.0.0']],
};
const pingOptions: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ['-c', '3', '-W', '1000'],
  win32: ['-n', '3', '-w', '1000'],
};
const missing = (tool: string): CheckOutcome => ({ state: 'skip', summary: `系统未安装 ${tool} 工具` });

export async function checkGateway(): Promise<CheckOutcome> {
  const { platform } = process;
  const [routeTool, routeArgs] = routeCommands[platform] ?? [
    'ip',
    [`-${ownFamily()}`, 'route', 'show', 'default'],
  ];
  const route = await runCommand(toolPath(routeTool), routeArgs, 5000);
  if (route.error?.code === 'ENOENT') return missing(routeTool);
  const gateway = parseDefaultGateway(platform, route.stdout);
  if (!gateway) {
    return {
      state: 'warn',
      summary: '未获取到默认网关',
      suggestion: 'VPN / 虚拟网卡环境下可能无网关；若无法上网，检查与路由器的连接',
    };
  }
  const pingArgs = [...(pingOptions[platform] ?? ['-c', '3', '-W', '1']), gateway];
  const ping = await runCommand(toolPath('ping'), pingArgs, 8000);
  if (ping.error?.code === 'ENOENT') return missing('ping');
  const { lossPercent, avgMs } = parsePingOutput(platform, ping.stdout);
  const loss = lossPercent === null ? null : Math.round(lossPercent);
  const average = avgMs === null ? null : Math.round(avgMs);
  const details = [
    `默认网关：${gateway}`,
    ...(loss === null ? [] : [`丢包率：${loss}%`]),
    ...(average === null ? [] : [`平均延迟：${average} ms`]),
  ];
  if (loss === null || loss >= 100) {
    return {
      state: 'warn',
      summary: `网关 ${gateway} 不响应 ping`,
      details,
      suggestion: '部分路由器禁止 ping 属正常；若同时无法上网，尝试重启路由器',
    };
  }
  if (loss > 0) {
    return {
      state: 'warn',
      summary: `网关 ${gateway} 存在丢包 ${loss}%`,
      details,
      // Routers also leave out pings when they are busy.
      isCause: loss >= 50,
      suggestion: '局域网不稳定：Wi-Fi 信号弱或网线接触不良，尝试靠近路由器或改用有线',
    };
  }
  return { state: 'ok', summary: `网关 ${gateway} 可达，平均 ${average ?? '-'} ms`, details };
}

const portalTexts = ['Success', 'Microsoft Connect Test'];

export async function checkInternet(context: CheckContext): Promise<CheckOutcome> {
  const { target, config, found, resolveProxy } = context;
  found.proxy = await resolveProxy(`${target.origin}/`).then(parseProxyRule, () => null);
  const details: string[] = [];
  let isAnswered = false;
  for (const [index, url] of config.netdiag.portals.entries()) {
    try {
      const { status, body, isCut } = await httpProbe(url, { timeoutMs: 6000 });
      if (isCut) throw new Error('响应未传完');
      if (status === 200 && body.includes(portalTexts[index]!)) {
        details.push(`${url} → HTTP ${status}（正常）`);
        return { state: 'ok', summary: '可正常访问互联网', details };
      }
      isAnswered = true;
      details.push(`${url} → HTTP ${status}（内容被篡改或重定向）`);
    } catch (error) {
      details.push(`${url} → ${explainError(error)}`);
    }
  }
  if (isAnswered) {
    return {
      state: directFailureState(context),
      summary: '疑似被网页认证（Captive Portal）拦截',
      details,
      isCause: true,
      suggestion: '在浏览器打开任意网页完成 Wi-Fi / 公司网络的登录认证',
    };
  }
  return {
    state: directFailureState(context),
    summary: `直连无法访问互联网${proxyHint(context)}`,
    details,
    suggestion: withoutProxy(
      context,
      '检查宽带是否正常（可重启路由器 / 光猫），以及防火墙或安全软件是否拦截',
    ),
  };
}
