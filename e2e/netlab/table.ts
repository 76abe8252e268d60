// Breaks one thing after the other, and prints beside what the diagnosis has to say what it says. Runs in the home of a
// test network; arguments choose some of the breaks by their names.
import { breaks } from './breaks';
import { compare, diagnose, moveIn } from './diagnose';
import { TestNetwork } from './TestNetwork';

const chosen = process.argv.slice(2);
const network = TestNetwork.current()!;
const machine = await moveIn(network);
let different = 0;
try {
  for (const each of breaks) {
    if (chosen.length && !chosen.includes(each.name)) continue;
    const report = await diagnose(machine, network, each);
    const seconds = Math.round((report.finishedAt - report.startedAt) / 1000);
    console.log(`\n${each.name} (${seconds} s)`);
    for (const { check, expected, shown, isSame } of compare(each, report)) {
      console.log(`  ${isSame ? '=' : '≠'} ${check.padEnd(16)} ${expected}\n${' '.repeat(21)}${shown}`);
      if (!isSame) different++;
    }
    const others = report.results.filter(({ id, state }) => !(id in each.says) && /warn|fail/.test(state));
    if (others.length)
      console.log(`    besides: ${others.map(({ id, summary }) => `${id} ${summary}`).join('; ')}`);
  }
} finally {
  await machine.stop();
}
console.log(different ? `\n${different} lines are different.` : '\nAll lines are the same.');
process.exit(different ? 1 : 0);
