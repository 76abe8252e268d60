import { type Fields, isPlainRecord } from '../../../common/isRecord';

/** A new record, in which the changes replace only what they name. */
export function deepMerge<Whole extends object>(whole: Whole, changes: object): Whole {
  const merged = { ...whole } as Fields;
  for (const [key, value] of Object.entries(changes)) {
    const had = merged[key];
    merged[key] = isPlainRecord(value) && isPlainRecord(had) ? deepMerge(had, value) : value;
  }
  return merged as Whole;
}

/** Without the fields that have no value. */
export const given = <Values extends object>(values: Values): Partial<Values> =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined)) as Partial<Values>;

export const pick = (fields: Fields, names: ReadonlySet<string>): Fields =>
  Object.fromEntries(
    Object.entries(fields).filter(([name, value]) => value !== undefined && names.has(name)),
  );
