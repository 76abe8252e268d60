import type { CheckCategory } from '../../../common/netDiag';
import { checkClient, checkDomains, checkHttps } from './applicationChecks';
import type { NetDiagCheck } from './check';
import { checkRoute } from './checkRoute';
import { checkDnsServers, checkHostsFile, checkPublicDns, checkSystemDns } from './dnsChecks';
import { checkGateway, checkInterfaces, checkInternet } from './localChecks';
import { checkProxyConfig, checkProxyReach } from './proxyChecks';
import { checkClock, checkIpv6, checkTcp, checkTls } from './transportChecks';

type Row = [id: string, label: string, desc: string, timeoutMs: number, run: NetDiagCheck['run']];

/** From the machine up to the service, in the order in which they run. */
const rows: Record<CheckCategory, Row[]> = {
  local: [
    ['local.interfaces', '网络接口', '本机是否有已连接的网卡与 IP 地址', 3000, checkInterfaces],
    ['local.gateway', '默认网关', '路由器（默认网关）是否可达', 15_000, checkGateway],
    [
      'local.internet',
      '互联网访问',
      '能否访问互联网，是否被网页认证（Captive Portal）拦截',
      20_000,
      checkInternet,
    ],
  ],
  proxy: [
    ['proxy.config', '系统代理配置', '客户端当前生效的代理规则（系统代理 / PAC）', 5000, checkProxyConfig],
    ['proxy.reach', '代理服务器连通', '配置的代理服务器能否连接', 15_000, checkProxyReach],
  ],
  dns: [
    ['dns.servers', 'DNS 服务器', '本机配置的 DNS 服务器', 3000, checkDnsServers],
    ['dns.system', '系统 DNS 解析', '用系统解析器（含 hosts）解析目标域名', 10_000, checkSystemDns],
    ['dns.hosts', 'hosts 文件', 'hosts 文件是否覆盖了Harbel域名', 3000, checkHostsFile],
    [
      'dns.public',
      '公共 DNS 对比',
      '与公共 DNS 结果对比，检测 DNS 劫持 / 本地 DNS 故障',
      12_000,
      checkPublicDns,
    ],
  ],
  transport: [
    ['transport.tcp', 'TCP 连接质量', '443 端口连接 10 次：延迟、抖动、丢包', 45_000, checkTcp],
    ['transport.tls', 'TLS 握手与证书', 'HTTPS 加密握手、证书链与有效期', 12_000, checkTls],
    ['transport.clock', '系统时间校准', '本机时间与服务器时间的偏差（影响证书与登录）', 10_000, checkClock],
    ['transport.ipv6', 'IPv6 连通', '本机 IPv6 与目标 IPv6 地址的连通性', 12_000, checkIpv6],
  ],
  application: [
    [
      'app.https',
      'HTTPS 请求耗时',
      '直连请求诊断目标，分解 DNS / TCP / TLS / 首字节耗时',
      15_000,
      checkHttps,
    ],
    ['app.client', '客户端网络栈请求', '用客户端实际的网络栈（含系统代理）请求目标', 60_000, checkClient],
    ['app.domains', 'Harbel服务域名', '登录、文件下载、图片等各服务域名是否可达', 60_000, checkDomains],
  ],
  route: [['route.trace', '路由跟踪', '到目标经过的网络节点（最多 15 跳）', 70_000, checkRoute]],
};

export const connectivityChecks: readonly NetDiagCheck[] = Object.entries(rows).flatMap(([category, list]) =>
  list.map(([id, label, desc, timeoutMs, run]) => ({
    id,
    category: category as CheckCategory,
    label,
    desc,
    timeoutMs,
    run,
  })),
);
