import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import type { Machine } from './machine';
import { breaks } from './netlab/breaks';
import { compare, diagnose, moveIn } from './netlab/diagnose';
import { TestNetwork } from './netlab/TestNetwork';
import { Program } from './program';

const network = TestNetwork.current();
if (network) journeys(network);
else {
  test.skipIf(!TestNetwork.isPossible())(
    'the journeys of the network diagnosis, in a test network',
    async () => {
      const { network, stop } = await TestNetwork.start({ line: '400mbit' });
      onTestFinished(stop);
      const again = ['npx', 'vitest', 'run', fileURLToPath(import.meta.url)];
      const [command, ...args] = network.commandIn('home', again);
      const journeys = new Program(command!, args, { ...process.env, ...network.env });
      onTestFinished(() => journeys.kill());
      expect(await journeys.ended, journeys.output).toBe(0);
    },
  );
}

function journeys(network: TestNetwork): void {
  let machine: Machine;
  beforeAll(async () => {
    machine = await moveIn(network);
  });
  afterAll(() => machine?.stop());

  test.each(
    breaks.filter(({ name }) => ['web sign-in', 'DNS lies', 'the client alone is shut out'].includes(name)),
  )('the diagnosis names what is broken: $name', async each => {
    for (const { shown, expected, isSame } of compare(each, await diagnose(machine, network, each)))
      expect(isSame, `${shown}\ninstead of ${expected}`).toBe(true);
  });
}
