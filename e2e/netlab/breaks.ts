import { noProxy, type ProxySettings } from '../../common/settings';
import { addresses, ports } from './places';
import type { TestNetwork } from './TestNetwork';

/** Something that can be broken, and what the diagnosis has to say then. */
export interface Break {
  name: string;
  /** Answers how to mend it. */
  make?(network: TestNetwork): () => void;
  /** In the client's settings. */
  proxy?: ProxySettings;
  /** The browser of the client trusts no issuer of this network. */
  isUntrusted?: boolean;
  /** By the check's identifier, or of the verdict; "…" stands for anything. */
  says: Record<string, string>;
}

const proxyNote = '（当前经系统代理上网，直连受限属预期，以「客户端网络栈请求」结果为准）';
const proxyAt = (port: number): ProxySettings => ({
  ...noProxy,
  type: 'http',
  host: addresses.outside,
  port,
});

export const breaks: Break[] = [
  {
    name: 'nothing',
    says: {
      'app.client': '请求成功 HTTP 200…',
      'route.trace': '2 跳到达目标',
      verdict: '网络连通正常，未发现问题',
    },
  },
  {
    name: 'cable',
    make: network => network.pullCable(),
    says: {
      'local.interfaces': '未检测到可用的网络连接',
      verdict: '问题定位：网络接口——未检测到可用的网络连接…（另有 … 项失败，可能由此连带）',
    },
  },
  {
    name: 'one ping in three',
    make: network => network.breakRouter('icmp type echo-request numgen inc mod 3 == 0 drop', 'input'),
    says: { 'local.gateway': `网关 ${addresses.homeRouter} 存在丢包 33%` },
  },
  {
    name: 'web sign-in',
    make: network =>
      network.breakRouter(`tcp dport 80 dnat ip to ${addresses.outside}:${ports.signInPage}`, 'prerouting'),
    says: { 'local.internet': '疑似被网页认证（Captive Portal）拦截' },
  },
  {
    name: 'web sign-in before anything else',
    make(network) {
      const mends = [
        network.breakRouter(`tcp dport 80 dnat ip to ${addresses.outside}:${ports.signInPage}`, 'prerouting'),
        network.breakRouter('tcp dport 443 reject with tcp reset'),
      ];
      return () => {
        for (const mend of mends) mend();
      };
    },
    says: {
      'transport.tcp': '443 端口无法连接',
      verdict: '问题定位：互联网访问——疑似被网页认证（Captive Portal）拦截。建议：在浏览器打开任意网页完成…',
    },
  },
  {
    name: 'nothing but TLS gets out',
    make: network => network.breakRouter('tcp dport 80 reject with tcp reset'),
    says: {
      'local.internet': '直连无法访问互联网',
      verdict: '网络基本可用，1 项需关注：互联网访问',
    },
  },
  {
    name: 'proxy that wants a sign-in',
    proxy: proxyAt(ports.proxy),
    make: network => network.breakInternet({ proxyWantsSignIn: true }),
    says: {
      'app.client': '代理需要登录（HTTP 407）',
      'app.domains': '所有服务域名均不可达',
      verdict: '问题定位：客户端网络栈请求——代理需要登录（HTTP 407）。建议：在「设置…',
    },
  },
  {
    name: 'proxy that does not run',
    proxy: proxyAt(3128),
    says: {
      'proxy.config': `使用系统代理：PROXY ${addresses.outside}:3128`,
      'proxy.reach': '代理服务器无法连接',
    },
  },
  {
    name: 'only the proxy leads out',
    proxy: proxyAt(ports.proxy),
    make: network => network.breakRouter('tcp dport { 80, 443 } drop'),
    says: {
      'local.internet': `直连无法访问互联网${proxyNote}`,
      'transport.tcp': `443 端口无法连接${proxyNote}`,
      'transport.tls': `TLS 握手超时${proxyNote}`,
      'app.https': `请求失败：请求超时${proxyNote}`,
      'app.client': '请求成功 HTTP 200…',
    },
  },
  {
    name: 'DNS silent',
    make: network => network.breakRouter(`ip daddr ${addresses.names[0]} udp dport 53 drop`),
    says: {
      'dns.system': '域名解析失败：解析超时（8s）',
      'dns.public': '系统 DNS 解析失败，公共 DNS 可正常解析',
      verdict: '问题定位：系统 DNS 解析——域名解析失败：解析超时（8s）…',
    },
  },
  {
    name: 'DNS lies',
    make: network => network.breakInternet({ liedAddress: '198.18.0.5' }),
    says: {
      'dns.system': '解析到非公网地址 198.18.0.5',
      'dns.public': '系统解析结果为非公网地址，与公共 DNS 不一致',
    },
  },
  {
    name: 'hosts file',
    make: network => network.addHost(`${addresses.product} www.harbel.test`),
    says: { 'dns.hosts': 'hosts 文件中有 1 条Harbel相关条目' },
  },
  {
    name: 'three connections in ten',
    make: network =>
      network.breakRouter(
        'tcp dport 443 tcp flags & (syn|ack) == syn numgen inc mod 10 < 3 reject with tcp reset',
      ),
    says: { 'transport.tcp': '网络质量差：…丢包 30%' },
  },
  {
    // Each of these needs two tries: of ten connections, two.
    name: 'one first packet in six',
    make: network =>
      network.breakRouter('tcp dport 443 tcp flags & (syn|ack) == syn numgen inc mod 6 == 0 drop'),
    says: { 'transport.tcp': '网络质量一般：…丢包 20%' },
  },
  {
    name: 'slow line',
    make: network => network.slowDown(),
    says: { 'transport.tcp': '网络质量一般：平均 2… ms…' },
  },
  {
    name: 'certificate of an unknown issuer',
    make: network => network.breakInternet({ certificate: 'unknownIssuer' }),
    says: { 'transport.tls': '证书校验失败：…' },
  },
  {
    name: 'certificate for another name',
    make: network => network.breakInternet({ certificate: 'otherName' }),
    says: { 'transport.tls': '证书校验失败：…' },
  },
  {
    name: 'certificate that ends soon',
    make: network => network.breakInternet({ certificate: 'endsSoon' }),
    says: { 'transport.tls': '证书即将过期（剩余 … 天）' },
  },
  {
    name: 'old TLS',
    make: network => network.breakInternet({ oldProtocol: true }),
    says: { 'transport.tls': '协议版本过旧（TLSv1.1）' },
  },
  {
    name: 'clock',
    make: network => network.breakInternet({ clockAheadMs: 310_000 }),
    says: { 'transport.clock': '本机时间偏差 -3… 秒' },
  },
  {
    name: 'IPv6',
    make: network => network.breakRouter('meta nfproto ipv6 drop'),
    says: { 'transport.ipv6': 'IPv6 连接失败（将自动回落 IPv4）' },
  },
  {
    name: 'service slow',
    make: network => network.breakInternet({ firstByteMs: 2100 }),
    says: { 'app.https': '响应较慢：首字节 21… ms' },
  },
  {
    name: 'service down',
    make: network => network.breakInternet({ status: 503 }),
    says: { 'app.https': '服务端错误 HTTP 503' },
  },
  {
    name: 'the client alone is shut out',
    isUntrusted: true,
    says: {
      'app.https': 'HTTP 200，首字节 … ms',
      'app.client': '请求失败：net::ERR_CERT_AUTHORITY_INVALID',
    },
  },
  {
    name: 'one domain',
    make: network => network.breakInternet({ unknownName: 'docs.harbel.test' }),
    says: { 'app.domains': '1/6 个服务域名不可达：在线文档' },
  },
  {
    name: 'silent end of the route',
    make: network => network.breakRouter('udp dport 33434-33534 drop'),
    says: { 'route.trace': '记录 15 跳（末端节点不响应探测，服务可达，仅供参考）' },
  },
];
