import { runCommand } from '../../runCommand';
import { addressOf, type CheckContext, type CheckOutcome } from './check';
import { type Hop, parseTraceroute } from './commandOutput';
import { toolPath } from './toolPath';

const options =
  process.platform === 'win32' ? ['-d', '-h', '15', '-w', '1000'] : ['-n', '-m', '15', '-w', '1', '-q', '1'];

const lineOf = ({ hop, ip, rttMs }: Hop) =>
  `${String(hop).padStart(2)}  ${ip ?? '*'}${rttMs === null ? '' : `  ${rttMs} ms`}`;

export async function checkRoute(context: CheckContext): Promise<CheckOutcome> {
  const { found } = context;
  const args = [...options, addressOf(context)];
  const { stdout, error } = await runCommand(toolPath('traceroute'), args, 65_000);
  if (error?.code === 'ENOENT') return { state: 'skip', summary: '系统未安装 traceroute 工具' };
  const hops = parseTraceroute(stdout);
  if (!hops.length)
    return { state: 'warn', summary: '未获取到路由信息', details: error ? [error.message] : [] };
  const details = hops.map(lineOf);
  if (hops.some(({ ip }) => ip && found.systemIps.includes(ip))) {
    const silent = hops.filter(({ ip }) => !ip).length;
    const note = silent ? `（${silent} 个节点不响应探测）` : '';
    return { state: 'ok', summary: `${hops.length} 跳到达目标${note}`, details };
  }
  if (found.clientOk) {
    return {
      state: 'ok',
      summary: `记录 ${hops.length} 跳（末端节点不响应探测，服务可达，仅供参考）`,
      details,
    };
  }
  return {
    state: 'warn',
    summary: `${hops.length} 跳内未确认到达目标`,
    details,
    suggestion:
      '「*」为节点不响应探测，运营商与服务器普遍屏蔽，通常不代表故障；访问异常时可将此结果提供给客服',
  };
}
