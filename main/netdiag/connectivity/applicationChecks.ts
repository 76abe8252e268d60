import { explainError } from '../explainError';
import { type CheckContext, type CheckOutcome, directFailureState, proxyHint, withoutProxy } from './check';
import { httpProbe, type ProbeAnswer, type ProbeTiming } from './probes';

const proxyWantsSignIn = 407;
/** Whoever answers sooner makes no request fail. */
const patienceMs = 5000;
const serverFailure = (status: number) =>
  ({
    state: 'fail',
    summary: `服务端错误 HTTP ${status}`,
    isCause: true,
    suggestion: 'Harbel服务暂时异常，请稍后重试',
  }) as const;

const timingText = ({ dns = 0, tcp, tls, ttfb, total }: ProbeTiming) =>
  [
    `DNS ${dns} ms`,
    `TCP ${tcp ?? '-'} ms`,
    ...(tls === undefined ? [] : [`TLS ${tls} ms`]),
    `首字节 ${ttfb} ms`,
    `完成 ${total} ms`,
  ].join(' → ');

export async function checkHttps(context: CheckContext): Promise<CheckOutcome> {
  const url = `${context.target.origin}/`;
  let answer: ProbeAnswer;
  try {
    answer = await httpProbe(url, { timeoutMs: 12_000 });
  } catch (error) {
    return {
      state: directFailureState(context),
      summary: `请求失败：${explainError(error)}${proxyHint(context)}`,
      suggestion: withoutProxy(
        context,
        'Harbel服务没有正常响应：稍后重试；若一直如此，换一个网络，或暂时关闭安全软件',
      ),
    };
  }
  const { status, headers, timing, isCut } = answer;
  const isMoved = status >= 300 && status < 400 && headers.location;
  const details = [
    `请求：GET ${url}`,
    `HTTP 状态：${status}${headers.server ? `（server: ${headers.server}）` : ''}`,
    timingText(timing),
    ...(isMoved ? [`重定向至：${headers.location}`] : []),
  ];
  if (status >= 500) {
    return { ...serverFailure(status), details };
  }
  if (timing.ttfb > 2000 || isCut) {
    return {
      state: 'warn',
      summary: `响应较慢：${isCut ? `${timing.total} ms 内未传完` : `首字节 ${timing.ttfb} ms`}`,
      details,
      suggestion: 'Harbel服务繁忙或线路拥塞，请稍后重试',
      isCause: isCut || timing.ttfb > patienceMs,
    };
  }
  return { state: 'ok', summary: `HTTP ${status}，首字节 ${timing.ttfb} ms`, details };
}

/** With the milliseconds that it took. */
async function askViaSession({ fetchViaSession }: CheckContext, origin: string) {
  const began = performance.now();
  const status = await fetchViaSession(`${origin}/`);
  return { status, ms: Math.round(performance.now() - began) };
}

export async function checkClient(context: CheckContext): Promise<CheckOutcome> {
  const { target, found } = context;
  try {
    const { status, ms } = await askViaSession(context, target.origin);
    const way = found.proxy ? '系统代理' : '直连';
    const details = [`HTTP 状态：${status}`, `耗时：${ms} ms`, `出网方式：${way}`];
    if (status >= 500) return { ...serverFailure(status), details };
    if (status === proxyWantsSignIn) {
      return {
        state: 'fail',
        summary: `代理需要登录（HTTP ${status}）`,
        details,
        suggestion: '在「设置 > 传输设置 > 代理设置」中填写代理的用户名和密码',
        isCause: true,
      };
    }
    found.clientOk = true;
    return { state: 'ok', summary: `请求成功 HTTP ${status}（${ms} ms）`, details };
  } catch (error) {
    return {
      state: 'fail',
      summary: `请求失败：${explainError(error)}`,
      suggestion: `客户端实际无法访问Harbel：若前面检测正常而此项失败，多为${found.proxy ? '代理配置错误或' : ''}安全软件拦截了客户端进程`,
    };
  }
}

const serviceNames = {
  web: 'Web 服务',
  user: '用户中心',
  yelk: 'Yelk 登录',
  qrCode: '二维码服务',
  download: '文件下载',
  documents: '在线文档',
} as const;

export async function checkDomains(context: CheckContext): Promise<CheckOutcome> {
  const { services } = context.config.netdiag;
  const names = Object.keys(serviceNames) as (keyof typeof serviceNames)[];
  const results = await Promise.all(
    names.map(async service => {
      const name = serviceNames[service];
      const shown = `${name}（${new URL(services[service]).hostname}）`;
      try {
        const { status, ms } = await askViaSession(context, services[service]);
        const isReachable = status < 500 && status !== proxyWantsSignIn;
        return { name, isReachable, line: `${isReachable ? '✓' : '✗'} ${shown}HTTP ${status}，${ms} ms` };
      } catch (error) {
        return { name, isReachable: false, line: `✗ ${shown}${explainError(error)}` };
      }
    }),
  );
  const details = results.map(({ line }) => line);
  const unreachable = results.filter(({ isReachable }) => !isReachable);
  if (!unreachable.length) {
    return { state: 'ok', summary: `${results.length} 个服务域名全部可达`, details };
  }
  if (unreachable.length === results.length) {
    return {
      state: 'fail',
      summary: '所有服务域名均不可达',
      details,
      suggestion: '客户端将无法使用；检查网络、代理与防火墙设置',
    };
  }
  const list = unreachable.map(({ name }) => name).join('、');
  return {
    state: 'warn',
    summary: `${unreachable.length}/${results.length} 个服务域名不可达：${list}`,
    details,
    suggestion: '对应功能会受影响（如登录、图片预览、文件下载）；可能是 DNS 或防火墙规则拦截了个别域名',
  };
}
