// Does at random what people, machines and networks do to files, and sees that none gets lost:
//   npm run shuffle -- --seed=N --minutes=M
//   npm run shuffle -- --machines=2     two machines of one account in one drive
//   npm run shuffle -- --group          two accounts in one share group
// Needs a built client (npm run build). Each round begins with the next seed, so a round of one machine that found
// something can be had again alone. As root it fills disks of one machine, too.
import { parseArgs } from 'node:util';
import { shuffleAlone } from './shuffle/shuffleAlone';
import { shuffleTogether } from './shuffle/together/shuffleTogether';

const { values } = parseArgs({
  options: {
    seed: { type: 'string', default: '1' },
    minutes: { type: 'string', default: '10' },
    machines: { type: 'string', default: '1' },
    group: { type: 'boolean', default: false },
  },
});
const chances = { seed: Number(values.seed), minutes: Number(values.minutes) };
if (values.group || values.machines === '2') await shuffleTogether({ ...chances, inGroup: values.group });
else await shuffleAlone(chances);
