import type { CheckContext, CheckOutcome } from './check';
import { parseProxyRule } from './parseProxyRule';
import { tcpConnectTime } from './probes';

const withoutPassword = (address: string) => address.replace(/^((?:[\w+.-]+:\/\/)?[^:@]*:).*@/, '$1***@');

export async function checkProxyConfig({ target, found, resolveProxy }: CheckContext): Promise<CheckOutcome> {
  const rules = await resolveProxy(`${target.origin}/`);
  const variables = ['HTTPS_PROXY', 'HTTP_PROXY', 'ALL_PROXY', 'NO_PROXY'].flatMap(name => {
    const value = process.env[name] || process.env[name.toLowerCase()];
    return value ? [`环境变量 ${name}=${withoutPassword(value)}`] : [];
  });
  const details = [`代理规则：${rules}`, ...variables];
  found.proxy = parseProxyRule(rules);
  if (!found.proxy) return { state: 'ok', summary: '未使用代理（直连）', details };
  const { scheme, host, port } = found.proxy;
  return { state: 'ok', summary: `使用系统代理：${scheme} ${host}:${port}`, details };
}

const tries = 3;

export async function checkProxyReach({ found }: CheckContext): Promise<CheckOutcome> {
  if (!found.proxy) return { state: 'skip', summary: '未配置代理，跳过' };
  const { host, port } = found.proxy;
  const times: number[] = [];
  for (let turn = 0; turn < tries; turn++) {
    const time = await tcpConnectTime(host, port, 3000);
    if (time !== null) times.push(time);
  }
  const details = [`代理服务器：${host}:${port}`, `连接成功 ${times.length}/${tries} 次`];
  if (!times.length) {
    return {
      state: 'fail',
      summary: '代理服务器无法连接',
      details,
      isCause: true,
      suggestion: '代理软件可能未运行或端口变更；启动代理软件，或在系统网络设置中关闭代理',
    };
  }
  const mean = Math.round(times.reduce((sum, time) => sum + time, 0) / times.length);
  return {
    state: times.length === tries ? 'ok' : 'warn',
    summary: `代理服务器可连接，平均 ${mean} ms`,
    details,
  };
}
