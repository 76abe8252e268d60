import { setTimeout as wait } from 'node:timers/promises';
import { explainError } from '../explainError';
import {
  addressOf,
  type CheckContext,
  type CheckOutcome,
  directFailureState,
  portOf,
  proxyHint,
  withoutProxy,
} from './check';
import { findAddresses } from './dnsChecks';
import { httpProbe, tcpConnectTime } from './probes';
import { type Handshake, LateError, shakeHands } from './shakeHands';

const tries = 10;

/** A connection whose first packet was lost still comes about, when the system has sent it again. */
const firstRepeatMs = 1000;

export function summarizeTcpProbes(sent: number, times: number[]) {
  const received = times.length;
  const soon = times.filter(time => time < Math.min(...times) + firstRepeatMs);
  const loss = Math.round(((sent - soon.length) / sent) * 100);
  if (!received) return { sent, received, loss, min: 0, avg: 0, max: 0, jitter: 0 };
  const mean = (values: number[]) =>
    Math.round(values.reduce((sum, value) => sum + value, 0) / values.length || 0);
  return {
    sent,
    received,
    loss,
    min: Math.round(Math.min(...times)),
    avg: mean(times),
    max: Math.round(Math.max(...times)),
    jitter: mean(times.slice(1).map((time, index) => Math.abs(time - times[index]!))),
  };
}

export async function checkTcp(context: CheckContext): Promise<CheckOutcome> {
  const { hostname } = context.target;
  const port = portOf(context.target);
  // On a slow line the answers of the name server would stand in the way of those that are timed.
  const address = addressOf(context);
  const times: number[] = [];
  for (let turn = 0; turn < tries; turn++) {
    const time = await tcpConnectTime(address, port, 3000);
    if (time !== null) times.push(time);
    await wait(100);
  }
  const { sent, received, loss, min, avg, max, jitter } = summarizeTcpProbes(tries, times);
  const details = [
    `目标：${hostname}:${port}`,
    `发送 ${sent} 次，成功 ${received} 次，丢包 ${loss}%`,
    `延迟 最小 ${min} / 平均 ${avg} / 最大 ${max} ms，抖动 ${jitter} ms`,
  ];
  if (!received) {
    return {
      state: directFailureState(context),
      summary: `${port} 端口无法连接${proxyHint(context)}`,
      details,
      suggestion: withoutProxy(context, '检查防火墙 / 安全软件，或公司网络是否限制 HTTPS 出站'),
    };
  }
  const quality = `平均 ${avg} ms，抖动 ${jitter} ms，丢包 ${loss}%`;
  const isBad = loss >= 30 || avg > 500;
  if (isBad || loss > 0) {
    return {
      state: 'warn',
      summary: `网络质量${isBad ? '差' : '一般'}：${quality}`,
      details,
      suggestion: '网络拥塞或信号弱：改用有线 / 靠近路由器，或避开网络高峰',
      isCause: isBad,
    };
  }
  if (avg > 200 || jitter > 80) return { state: 'warn', summary: `网络质量一般：${quality}`, details };
  return { state: 'ok', summary: quality, details };
}

const dayMs = 86_400_000;

export async function checkTls(context: CheckContext): Promise<CheckOutcome> {
  const { target } = context;
  if (target.protocol !== 'https:') return { state: 'skip', summary: '诊断目标未使用 HTTPS，跳过' };
  let handshake: Handshake;
  try {
    handshake = await shakeHands({ host: target.hostname, port: portOf(target) }, 10_000);
  } catch (error) {
    const state = directFailureState(context);
    if (error instanceof LateError) {
      return {
        state,
        summary: `TLS 握手超时${proxyHint(context)}`,
        suggestion: withoutProxy(
          context,
          '能连接但传不了数据：多为 VPN 或路由器的 MTU 过大，或防火墙拦截 HTTPS；断开 VPN，或换一个网络',
        ),
      };
    }
    return {
      state,
      summary: `TLS 握手失败：${explainError(error)}${proxyHint(context)}`,
      suggestion: withoutProxy(context, '检查防火墙 / 安全软件是否拦截 HTTPS 连接'),
    };
  }
  const { ms, protocol, cipher, subject, issuer, validTo, refusal } = handshake;
  const days = validTo ? Math.trunc((Date.parse(validTo) - Date.now()) / dayMs) : Number.NaN;
  const details = [
    `协议：${protocol}，加密套件：${cipher}`,
    `证书主体：${subject}`,
    `颁发者：${issuer}`,
    `有效期至：${validTo ?? '-'}${Number.isNaN(days) ? '' : `（剩余 ${days} 天）`}`,
    `握手耗时：${ms} ms`,
  ];
  if (refusal) {
    return {
      state: 'fail',
      summary: `证书校验失败：${explainError(refusal)}`,
      details,
      // A wrong clock makes good ones look out of date.
      isCause: !/EXPIRED|NOT_YET_VALID/.test(refusal),
      suggestion: '多为代理 / 安全软件解密 HTTPS 替换了证书，或系统时间错误；检查此类软件或校准系统时间',
    };
  }
  if (protocol === 'TLSv1' || protocol === 'TLSv1.1') {
    return {
      state: 'warn',
      summary: `协议版本过旧（${protocol}）`,
      details,
      isCause: true,
      suggestion: '网络中间设备可能降级了加密协议：换一个网络，或关闭解密 HTTPS 的软件',
    };
  }
  if (days < 15) return { state: 'warn', summary: `证书即将过期（剩余 ${days} 天）`, details };
  return { state: 'ok', summary: `${protocol} 握手 ${ms} ms，证书有效`, details };
}

export async function checkClock({ target }: CheckContext): Promise<CheckOutcome> {
  let serverTime: number;
  let ttfb: number;
  try {
    // A badly wrong clock is what makes every certificate look invalid.
    const { headers, timing } = await httpProbe(`${target.origin}/`, {
      method: 'HEAD',
      timeoutMs: 8000,
      insecure: true,
    });
    serverTime = Date.parse(headers.date ?? '');
    ttfb = timing.ttfb;
  } catch (error) {
    return { state: 'skip', summary: `无法获取服务器时间：${explainError(error)}` };
  }
  if (Number.isNaN(serverTime)) return { state: 'skip', summary: '服务器未返回时间' };
  const now = Date.now();
  const offset = Math.round((now - ttfb / 2 - serverTime) / 1000);
  const details = [
    `本机时间：${new Date(now).toLocaleString()}`,
    `服务器时间：${new Date(serverTime).toLocaleString()}`,
    `偏差：${offset} 秒`,
  ];
  if (Math.abs(offset) > 300) {
    return {
      state: 'fail',
      summary: `本机时间偏差 ${offset} 秒`,
      details,
      isCause: true,
      suggestion: '开启系统「自动设置日期与时间」——时间偏差过大会导致证书校验与登录失败',
    };
  }
  if (Math.abs(offset) > 60) {
    return {
      state: 'warn',
      summary: `本机时间偏差 ${offset} 秒`,
      details,
      suggestion: '建议开启系统自动校时',
    };
  }
  return { state: 'ok', summary: `时间准确（偏差 ${offset} 秒）`, details };
}

export async function checkIpv6({ target, found }: CheckContext): Promise<CheckOutcome> {
  if (!found.hasGlobalV6) return { state: 'skip', summary: '本机未分配 IPv6 公网地址（不影响使用）' };
  const addresses = await findAddresses(target.hostname, 5000, 6).catch(() => []);
  if (!addresses.length) return { state: 'skip', summary: '目标域名无 IPv6 地址' };
  const details = addresses.map(({ address }) => `AAAA：${address}`);
  const time = await tcpConnectTime(addresses[0]!.address, portOf(target), 4000, 6);
  if (time === null) {
    return {
      state: 'warn',
      summary: 'IPv6 连接失败（将自动回落 IPv4）',
      details,
      suggestion: 'IPv6 网络不完整；若访问偶发卡顿，可在路由器关闭 IPv6',
    };
  }
  return { state: 'ok', summary: `IPv6 可连接（${Math.round(time)} ms）`, details };
}
