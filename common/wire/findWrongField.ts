import { type Fields, isRecord } from '../isRecord';
import { answerFields } from './answerFields';

const rules = new Map(
  Object.entries(answerFields).map(([name, kind]) => [
    name,
    { kind: kind.replace('!', ''), isVital: kind.endsWith('!') },
  ]),
);

/** Some services write them as texts. */
const codes = new Set(['error_code', 'ret', 'retcode']);

/** No answer is built deeper. */
const deepest = 16;

/**
 * Makes an answer what its type says: a null, or something of another kind that is only shown, becomes a missing field.
 * Answers the name of a field that the client relies on and that is of another kind: then the answer is of no use.
 */
export function findWrongField(record: Fields, depth = 0): string | undefined {
  if (depth > deepest) return 'depth';
  for (const name in record) {
    if (codes.has(name) && /^-?\d+$/.test(String(record[name]))) record[name] = Number(record[name]);
    const value = record[name];
    if (value === undefined) continue;
    const rule = rules.get(name);
    if (value === null || (rule && !isOfKind(value, rule.kind))) {
      if (value !== null && rule?.isVital) return name;
      record[name] = undefined;
    } else if (rule && typeof value === 'object') {
      // Nobody reads what lies in an unknown one.
      const wrong = Array.isArray(value)
        ? findInEach(value, depth)
        : findWrongField(value as Fields, depth + 1);
      if (wrong) return wrong;
    }
  }
  return undefined;
}

function findInEach(values: unknown[], depth: number): string | undefined {
  for (const value of values) {
    const wrong = isRecord(value) && findWrongField(value, depth + 1);
    if (wrong) return wrong;
  }
  return undefined;
}

function isOfKind(value: unknown, kind: string): boolean {
  switch (kind) {
    case 'text':
      return typeof value === 'string';
    case 'number':
      return typeof value === 'number';
    case 'flag':
      // Some services write it as a number.
      return typeof value === 'boolean' || value === 0 || value === 1;
    case 'id':
      return typeof value === 'string' || typeof value === 'number';
    case 'texts':
      return Array.isArray(value) && value.every(item => typeof item === 'string');
    case 'records':
      return Array.isArray(value) && value.every(isRecord);
    case 'record':
      return isRecord(value);
    default:
      return true;
  }
}
