import { isIPv6 } from 'node:net';

const types = { 1: 4, 28: 6 } as const;
const noSuchName = 3;
/** Of the question's name, which every record repeats. */
const nameAgain = [0xc0, 12];
const lifeSeconds = 1;

/** Answers a message of the name system. `find` knows the addresses of a name, or nothing when there is no such name. */
export function answerNameQuestion(
  question: Buffer,
  find: (name: string, family: 4 | 6) => string[] | undefined,
): Buffer {
  const labels: string[] = [];
  let at = 12;
  for (let length = question[at]!; length; length = question[at]!) {
    labels.push(question.toString('latin1', at + 1, at + 1 + length));
    at += 1 + length;
  }
  const type = question.readUInt16BE(at + 1);
  const family = types[type as keyof typeof types];
  const name = labels.join('.').toLowerCase();
  const isKnown = find(name, 4) ?? find(name, 6);
  const addresses = (family && find(name, family)) ?? [];
  const head = Buffer.alloc(12);
  question.copy(head, 0, 0, 2);
  head.writeUInt16BE(0x8580 | (isKnown ? 0 : noSuchName), 2);
  head.writeUInt16BE(1, 4);
  head.writeUInt16BE(addresses.length, 6);
  const records = addresses.map(address => {
    const bytes = bytesOf(address);
    const record = Buffer.alloc(12);
    record.set(nameAgain);
    record.writeUInt16BE(type, 2);
    record.writeUInt16BE(1, 4);
    record.writeUInt32BE(lifeSeconds, 6);
    record.writeUInt16BE(bytes.length, 10);
    return Buffer.concat([record, bytes]);
  });
  return Buffer.concat([head, question.subarray(12, at + 5), ...records]);
}

function bytesOf(address: string): Buffer {
  if (!isIPv6(address)) return Buffer.from(address.split('.').map(Number));
  const [before = '', after = ''] = address.split('::');
  const [first, last] = [before, after].map(part => (part ? part.split(':') : [])) as [string[], string[]];
  const groups = [...first, ...Array(8 - first.length - last.length).fill('0'), ...last];
  return Buffer.from(groups.map(group => group.padStart(4, '0')).join(''), 'hex');
}
