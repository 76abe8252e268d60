export type Fields = Record<string, unknown>;

/** One that only carries data. */
export function isRecord(value: unknown): value is Fields {
  if (typeof value !== 'object' || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === null || Object.getPrototypeOf(prototype) === null;
}

/** A new record, in which the changes replace only what they name. */
export function deepMerge<Whole extends object>(whole: Whole, changes: object): Whole {
  const merged = { ...whole } as Fields;
  for (const [key, value] of Object.entries(changes)) {
    const had = merged[key];
    merged[key] = isRecord(value) && isRecord(had) ? deepMerge(had, value) : value;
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
