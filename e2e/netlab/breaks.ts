import { noProxy, type ProxySettings } from '../../common/settings';
import { addresses, ports, proxyLogin } from './places';
import type { TestNetwork } from './TestNetwork';

/** Something that can be broken, and what the diagnosis has to say then. */
export interface Break {
  name: string;
  /** Answers how to mend it. */
  make?(network: TestNetwork): () => void;
  /** It was broken before the client has started. */
  isOld?: boolean;
  /** In the client's settings. */
  proxy?: ProxySettings;
  /** The browser of the client trusts no issuer of this network. */
  isUntrusted?: boolean;
  /** By the check's identifier; "…" stands for anything. */
  says: Record<string, string> & { verdict: string };
}

const proxyNote = '（当前经系统代理上网，直连受限属预期，以「客户端网络栈请求」结果为准）';
const proxyAt = (port: number, login: Partial<ProxySettings> = {}): ProxySettings => ({
  ...noProxy,
  type: 'http',
  host: addresses.outside,
  port,
  ...login,
});

const all =
  (...mends: (() => void)[]) =>
  () => {
    for (const mend of mends) mend();
  };
const fine = '网络连通正常，未发现问题';
const works = (...checks: string[]) => `网络基本可用，${checks.length} 项需关注：${checks.join('、')}`;

const noCable = '问题定位：网络接口——未检测到可用的网络连接。建议：检查网线 / Wi-Fi…';
const signInPage = `tcp dport 80 dnat ip to ${addresses.outside}:${ports.signInPage}`;
const signInFirst =
  '问题定位：互联网访问——疑似被网页认证（Captive Portal）拦截。建议：在浏览器打开任意网页完成…';
const otherNameServers = `ip daddr { ${addresses.names[1]}, ${addresses.names[2]} } udp dport 53`;
const wantsSignIn =
  '问题定位：客户端网络栈请求——代理需要登录（HTTP 407）。建议：在「设置 > 传输设置 > 代理设置」中填写…';
const ownDnsFails =
  '问题定位：公共 DNS 对比——系统 DNS 解析失败，公共 DNS 可正常解析。建议：本地 DNS 故障：将 DNS 改为…';
const tooLarge =
  '问题定位：TLS 握手与证书——TLS 握手超时。建议：能连接但传不了数据：多为 VPN 或路由器的 MTU 过大…';

export const breaks: Break[] = [
  {
    name: 'nothing',
    says: { 'app.client': '请求成功 HTTP 200…', 'route.trace': '2 跳到达目标', verdict: fine },
  },

  // This machine and its surroundings
  {
    name: 'cable',
    make: network => network.pullCable(),
    says: { verdict: noCable },
  },
  {
    name: 'one ping in three',
    make: network => network.breakRouter('icmp type echo-request numgen inc mod 3 == 0 drop', 'input'),
    says: {
      'local.gateway': `网关 ${addresses.homeRouter} 存在丢包 33%`,
      verdict: works('默认网关'),
    },
  },
  {
    name: 'one ping in three, and a firewall',
    make: network =>
      all(
        network.breakRouter('icmp type echo-request numgen inc mod 3 == 0 drop', 'input'),
        network.breakRouter('tcp dport 443 reject with tcp reset'),
      ),
    says: { verdict: '问题定位：TCP 连接质量——443 端口无法连接。建议：检查防火墙…' },
  },
  {
    name: 'everything beyond the router',
    make: network => network.breakRouter('drop'),
    says: { verdict: '问题定位：互联网访问——直连无法访问互联网。建议：检查宽带…' },
  },
  {
    name: 'IPv6 alone',
    make: network => network.leaveIpv6Alone(),
    says: {
      'local.gateway': '网关 fe80::1%h0 可达，平均 … ms',
      'app.client': '请求成功 HTTP 200…',
      'route.trace': '2 跳到达目标',
      verdict: fine,
    },
  },

  // Networks that want a sign-in
  {
    name: 'web sign-in',
    make: network => network.breakRouter(signInPage, 'prerouting'),
    says: { 'local.internet': '疑似被网页认证（Captive Portal）拦截', verdict: works('互联网访问') },
  },
  {
    name: 'web sign-in before anything else',
    make: network =>
      all(
        network.breakRouter(signInPage, 'prerouting'),
        network.breakRouter('tcp dport 443 reject with tcp reset'),
        network.breakRouter(`${otherNameServers} drop`),
      ),
    says: { 'transport.tcp': '443 端口无法连接', verdict: signInFirst },
  },
  {
    name: 'web sign-in with a certificate of its own',
    make: network =>
      all(
        network.breakRouter(signInPage, 'prerouting'),
        network.breakRouter(
          `tcp dport 443 dnat ip to ${addresses.outside}:${ports.secureSignInPage}`,
          'prerouting',
        ),
        network.breakRouter('meta nfproto ipv6 drop'),
      ),
    says: { 'transport.tls': '证书校验失败：证书颁发者不受信任', verdict: signInFirst },
  },
  {
    name: 'web sign-in to which all names lead',
    make: network =>
      all(
        network.breakRouter(signInPage, 'prerouting'),
        network.breakRouter('tcp dport 443 reject with tcp reset'),
        network.breakInternet({ liedAddress: addresses.homeRouter }),
      ),
    says: { verdict: signInFirst },
  },

  // Proxies and firewalls
  {
    name: 'proxy that wants a sign-in',
    proxy: proxyAt(ports.proxy),
    make: network => network.breakInternet({ proxyWantsSignIn: true }),
    says: { 'app.domains': '所有服务域名均不可达', verdict: wantsSignIn },
  },
  {
    name: 'proxy that gets a wrong password',
    proxy: proxyAt(ports.proxy, { ...proxyLogin, password: 'wrong' }),
    make: network => network.breakInternet({ proxyWantsSignIn: true }),
    says: { verdict: wantsSignIn },
  },
  {
    name: 'proxy that gets its password',
    proxy: proxyAt(ports.proxy, proxyLogin),
    make: network => network.breakInternet({ proxyWantsSignIn: true }),
    says: { 'app.client': '请求成功 HTTP 200…', verdict: fine },
  },
  {
    name: 'proxy that does not run',
    proxy: proxyAt(3128),
    says: {
      'proxy.config': `使用系统代理：PROXY ${addresses.outside}:3128`,
      verdict: '问题定位：代理服务器连通——代理服务器无法连接。建议：代理软件可能未运行…',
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
      verdict: works('互联网访问', 'TCP 连接质量', 'TLS 握手与证书', 'IPv6 连通', 'HTTPS 请求耗时'),
    },
  },
  {
    name: 'nothing but TLS gets out',
    make: network => network.breakRouter('tcp dport 80 reject with tcp reset'),
    says: { 'local.internet': '直连无法访问互联网', verdict: works('互联网访问') },
  },
  {
    name: 'no TLS gets out',
    make: network => network.breakRouter('tcp dport 443 drop'),
    says: { verdict: '问题定位：TCP 连接质量——443 端口无法连接。建议：检查防火墙…' },
  },

  // Names
  {
    name: 'DNS silent',
    make: network => network.breakRouter(`ip daddr ${addresses.names[0]} udp dport 53 drop`),
    says: {
      'dns.system': '域名解析失败：解析超时（8s）',
      verdict: ownDnsFails,
    },
  },
  {
    name: 'DNS that refuses',
    make: network => network.breakRouter(`ip daddr ${addresses.names[0]} udp dport 53 reject`),
    says: { verdict: ownDnsFails },
  },
  {
    name: 'DNS slow',
    make: network => network.breakInternet({ namesLateMs: 3000 }),
    says: { 'dns.public': '系统 DNS 比公共 DNS 慢得多（3… ms / … ms）', verdict: '…公共 DNS 对比…' },
  },
  {
    name: 'DNS lies',
    make: network => network.breakInternet({ liedAddress: '198.18.0.5' }),
    says: {
      'dns.system': '解析到非公网地址 198.18.0.5',
      verdict: '问题定位：公共 DNS 对比——域名被指向错误的地址 198.18.0.5。建议：DNS 可能被劫持：将 DNS 改为…',
    },
  },
  {
    name: 'DNS names somebody else',
    make: network => network.breakInternet({ liedAddress: addresses.stranger }),
    says: {
      'transport.tls': '证书校验失败：证书不属于该域名',
      verdict: `问题定位：公共 DNS 对比——域名被指向错误的地址 ${addresses.stranger}。建议：DNS 可能被劫持…`,
    },
  },
  {
    name: 'no other name servers',
    make: network => network.breakRouter(`${otherNameServers} drop`),
    says: { verdict: works('公共 DNS 对比') },
  },
  {
    name: 'hosts file',
    make: network => network.addHost(`${addresses.product} www.harbel.test`),
    says: { 'dns.hosts': 'hosts 文件中有 1 条Harbel相关条目', verdict: works('hosts 文件') },
  },
  {
    name: 'hosts file that names somebody else',
    isOld: true,
    make: network => network.addHost(`${addresses.stranger} www.harbel.test`),
    says: {
      verdict: `问题定位：公共 DNS 对比——域名被指向错误的地址 ${addresses.stranger}。建议：删除 hosts 文件中…`,
    },
  },

  // The line
  {
    name: 'three connections in ten',
    make: network =>
      network.breakRouter(
        'tcp dport 443 tcp flags & (syn|ack) == syn numgen inc mod 10 < 3 reject with tcp reset',
      ),
    says: { 'transport.tcp': '网络质量差：…丢包 30%', verdict: '…TCP 连接质量…' },
  },
  {
    // Each of these needs two tries: of ten connections, two.
    name: 'one first packet in six',
    make: network =>
      network.breakRouter('tcp dport 443 tcp flags & (syn|ack) == syn numgen inc mod 6 == 0 drop'),
    says: { 'transport.tcp': '网络质量一般：…丢包 20%', verdict: '…TCP 连接质量…' },
  },
  {
    name: 'one packet in six',
    make: network => network.breakWire({ losesOneIn: 6 }),
    says: { 'transport.tcp': '网络质量…丢包 …0%', verdict: '…TCP 连接质量…' },
  },
  {
    name: 'slow line',
    make: network => network.breakWire({ delayMs: 150 }),
    says: { 'transport.tcp': '网络质量一般：平均 3… ms…', verdict: works('TCP 连接质量') },
  },
  {
    name: 'very slow line',
    make: network => network.breakWire({ delayMs: 1000 }),
    says: { 'transport.tcp': '网络质量差：平均 20… ms，…丢包 0%', verdict: '…TCP 连接质量…' },
  },
  {
    name: 'uneven line',
    make: network => network.breakWire({ delayMs: 20, jitterMs: 200 }),
    says: { 'transport.tcp': '网络质量一般：…丢包 0%', verdict: works('TCP 连接质量') },
  },
  {
    name: 'large packets',
    make: network => network.breakWire({ largest: 600 }),
    says: { verdict: tooLarge },
  },
  {
    name: 'cable, after the first checks',
    make(network) {
      let mend = () => {};
      const timer = setTimeout(() => {
        mend = network.pullCable();
      }, 2600);
      return () => {
        clearTimeout(timer);
        mend();
      };
    },
    says: { verdict: noCable },
  },

  // The service
  {
    name: 'certificate of an unknown issuer',
    make: network => network.breakInternet({ certificate: 'unknownIssuer' }),
    says: {
      verdict:
        '问题定位：TLS 握手与证书——证书校验失败：证书颁发者不受信任。建议：多为代理 / 安全软件解密 HTTPS…',
    },
  },
  {
    name: 'certificate for another name',
    make: network => network.breakInternet({ certificate: 'otherName' }),
    says: { verdict: '问题定位：TLS 握手与证书——证书校验失败：证书不属于该域名。建议：多为代理…' },
  },
  {
    name: 'certificate that ends soon',
    make: network => network.breakInternet({ certificate: 'endsSoon' }),
    says: { 'transport.tls': '证书即将过期（剩余 … 天）', verdict: works('TLS 握手与证书') },
  },
  {
    name: 'old TLS',
    make: network => network.breakInternet({ oldProtocol: true }),
    says: {
      verdict: '问题定位：TLS 握手与证书——协议版本过旧（TLSv1.1）。建议：网络中间设备可能降级了加密协议…',
    },
  },
  {
    name: 'clock',
    make: network => network.breakInternet({ clockAheadMs: 310_000 }),
    says: { 'transport.clock': '本机时间偏差 -3… 秒', verdict: works('系统时间校准') },
  },
  {
    name: 'IPv6',
    make: network => network.breakRouter('meta nfproto ipv6 drop'),
    says: { 'transport.ipv6': 'IPv6 连接失败（将自动回落 IPv4）', verdict: works('IPv6 连通') },
  },
  {
    name: 'service slow',
    make: network => network.breakInternet({ firstByteMs: 2100 }),
    says: { 'app.https': '响应较慢：首字节 21… ms', verdict: works('HTTPS 请求耗时') },
  },
  {
    name: 'service too slow',
    make: network => network.breakInternet({ firstByteMs: 9000 }),
    says: {
      'app.client': '请求失败：请求超时',
      verdict: '问题定位：HTTPS 请求耗时——响应较慢：首字节 90… ms。建议：Harbel服务繁忙…',
    },
  },
  {
    name: 'service that trickles',
    make: network => network.breakInternet({ trickles: true }),
    says: { 'app.https': '响应较慢：12… ms 内未传完', verdict: works('HTTPS 请求耗时') },
  },
  {
    name: 'service that hangs up',
    make: network => network.breakInternet({ hangsUp: true }),
    says: { verdict: '问题定位：HTTPS 请求耗时——请求失败：连接中断。建议：Harbel服务没有正常响应…' },
  },
  {
    name: 'service down',
    make: network => network.breakInternet({ status: 503 }),
    says: { verdict: '问题定位：HTTPS 请求耗时——服务端错误 HTTP 503。建议：Harbel服务暂时异常…' },
  },
  {
    name: 'service that shows no page there',
    make: network => network.breakInternet({ status: 404 }),
    says: { verdict: fine },
  },
  {
    name: 'service that has moved its page',
    make: network => network.breakInternet({ status: 302, location: 'https://www.harbel.test/home' }),
    says: { verdict: fine },
  },
  {
    name: 'the client alone is shut out',
    isUntrusted: true,
    says: {
      'app.https': 'HTTP 200，首字节 … ms',
      verdict: '问题定位：客户端网络栈请求——请求失败：证书颁发者不受信任。建议：…安全软件拦截了客户端进程…',
    },
  },
  {
    name: 'the client alone is shut out, and line and service are rather slow',
    isUntrusted: true,
    make: network =>
      all(
        network.breakRouter('tcp dport 443 tcp flags & (syn|ack) == syn numgen inc mod 8 == 0 drop'),
        network.breakInternet({ firstByteMs: 2100 }),
      ),
    says: { verdict: '问题定位：客户端网络栈请求——请求失败：证书颁发者不受信任…' },
  },
  {
    name: 'one domain',
    make: network => network.breakInternet({ unknownName: 'docs.harbel.test' }),
    says: { 'app.domains': '1/6 个服务域名不可达：在线文档', verdict: works('Harbel服务域名') },
  },
  {
    name: 'silent end of the route',
    make: network => network.breakRouter('udp dport 33434-33534 drop'),
    says: { 'route.trace': '记录 15 跳（末端节点不响应探测，服务可达，仅供参考）', verdict: fine },
  },
];
