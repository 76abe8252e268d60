// Whether the speed tests of the network diagnosis measure what the line carries:
//   npm run netlab -- --line=80mbit npm run bench:netdiag
import { execFileSync } from 'node:child_process';
import { channels } from '../bridge/channels';
import { formatDiagRate, type RateStats } from '../common/netDiag';
import { invoke } from '../e2e/bridge';
import { Machine } from '../e2e/machine';

// Else Playwright hears of every piece that the browser gets, and halves the speed of fast downloads.
process.env.PLAYWRIGHT_DISABLE_SERVICE_WORKER_NETWORK = '1';

/** Cases that fill the line. What they measure lies within these parts of it. */
const filling = ['hb-single', 'hb-current', 'tp-cn-single', 'tp-intl-single', 'tp-up', 'up-large'];
const goal = { from: 0.85, to: 1 };

/** In bytes per second. */
function findLine(): number | undefined {
  if (!process.env.VD_NETLAB) return undefined;
  const shown = execFileSync('tc', ['qdisc', 'show', 'dev', 'lo'], { encoding: 'utf8' });
  const [, count, unit] = /rate (\d+)([MG])bit/.exec(shown) ?? [];
  return count === undefined ? undefined : (Number(count) * (unit === 'G' ? 1e9 : 1e6)) / 8;
}

const line = findLine();
if (line === undefined) {
  console.log(
    'There is no line to measure. Run it in a test network: npm run netlab -- --line=80mbit npm run bench:netdiag',
  );
} else {
  const machine = await Machine.start();
  try {
    const client = await machine.startClient();
    const page = await client.signIn();
    const print = ({
      id,
      state,
      message,
      steadyBps,
    }: RateStats & { id: string; state: string; message: string }) => {
      const ratio = steadyBps / line;
      const isGood = state === 'ok' && ratio >= goal.from && ratio <= goal.to;
      const judged = filling.includes(id) ? `${goal.from} to ${goal.to}${isGood ? '' : '  MISSED'}` : '';
      console.log(
        `${id.padEnd(16)}${formatDiagRate(steadyBps).padStart(12)}${ratio.toFixed(2).padStart(8)}   ${judged}`,
      );
      if (state !== 'ok') console.log(`  ${message}`);
    };
    console.log(`${'case'.padEnd(16)}${'steady'.padStart(12)}${'of line'.padStart(8)}   goal`);
    (await invoke(page, channels.netdiag.runDownload)).cases.forEach(print);
    (await invoke(page, channels.netdiag.runUpload, { includeFolder: false })).cases.forEach(print);
  } finally {
    await machine.stop();
  }
}
