import { channels } from '../../bridge/channels';
import type { ConnectivityReport } from '../../common/netDiag';
import { invoke } from '../bridge';
import { Machine } from '../machine';
import type { Break } from './breaks';
import type { TestNetwork } from './TestNetwork';

export interface Comparison {
  check: string;
  expected: string;
  shown: string;
  isSame: boolean;
}

/** What a new client says while something is broken: the browser remembers names for a minute. */
export async function diagnose(machine: Machine, network: TestNetwork, each: Break) {
  const { make, proxy, isUntrusted, isOld } = each;
  const home = isUntrusted ? `${machine.folder}/untrusting` : machine.env.HOME!;
  let mend = isOld ? make?.(network) : undefined;
  const client = await machine.startClient({ env: { HOME: home } });
  const page = await client.page('login');
  if (proxy) await invoke(page, channels.settings.setProxy, proxy);
  mend ??= make?.(network);
  try {
    return await invoke(page, channels.netdiag.runConnectivity);
  } finally {
    mend?.();
    await machine.forgetClient();
  }
}

export function compare({ says }: Break, { results, conclusion }: ConnectivityReport): Comparison[] {
  return Object.entries(says).map(([check, expected]) => {
    const shown = check === 'verdict' ? conclusion.text : results.find(({ id }) => id === check)!.summary;
    const pattern = expected.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replaceAll('…', '.*');
    return { check, expected, shown, isSame: new RegExp(`^${pattern}$`).test(shown) };
  });
}

/** The surroundings of a client in the home of the test network. */
export async function moveIn(network: TestNetwork): Promise<Machine> {
  const machine = await Machine.start();
  network.trustIssuer(machine.env.HOME!);
  return machine;
}
