/** A command of the web API, as a caller names it, with the types of its request and answer. */
export interface Command<Request extends object = object, Answer extends object = object> {
  protocol: string;
  name: string;
  cmd: number;
  /** It changes something, so a quit waits for its answer. */
  isChange?: boolean;
  /** A second time it would make another thing, or fail: when the answer is lost, only the caller may send it again. */
  isOnce?: boolean;
  /** Only the compiler sees it. */
  types?: { request: Request; answer: Answer };
}

export type RequestOf<C> = C extends Command<infer Request, object> ? Request : never;
export type AnswerOf<C> = C extends Command<object, infer Answer> ? Answer : never;

export const command = <Request extends object, Answer extends object>(
  cmd: number,
): Command<Request, Answer> => ({ protocol: '', name: '', cmd });

/** A command that changes something, and may come twice. */
export const change = <Request extends object, Answer extends object>(
  cmd: number,
): Command<Request, Answer> => ({ ...command(cmd), isChange: true });

/** A command that would make another thing, fail or use up another try if it came twice. */
export const deed = <Request extends object, Answer extends object>(
  cmd: number,
): Command<Request, Answer> => ({ ...change(cmd), isOnce: true });

/** Gives each command of a table its protocol, and the table's key as its name. */
export function commandsOf<Table extends Record<string, Command>>(protocol: string, table: Table): Table {
  const named = Object.entries(table).map(([name, row]) => [name, { ...row, protocol, name }]);
  return Object.fromEntries(named) as Table;
}

/** For commands whose success says it all. */
export type Empty = Record<string, never>;

/** An answer as its reader must take it: anything may be missing. */
export type Loose<Value> = Value extends readonly (infer Item)[]
  ? Loose<Item>[]
  : Value extends object
    ? { [Key in keyof Value]?: Loose<Value[Key]> }
    : Value;
