import type { AnswerOf, Command, RequestOf } from '../../common/wire/command';
import type { Cloud } from '../Cloud';
import type { Account } from '../store/AccountTable';

/** What the cloud does for a command. Fields come from outside: read them with the functions of `fields.ts`. */
export type Run<C> = (
  account: Account,
  data: RequestOf<C>,
  cloud: Cloud,
  /** The kind of client that asks. */
  source: string,
  session: string,
) => AnswerOf<C> | Promise<AnswerOf<C>>;

/** A protocol's commands that the cloud answers. */
export type Rows<Table extends Record<string, Command>> = { [Name in keyof Table]?: Run<Table[Name]> };

export interface Row {
  cmd: number;
  run(
    account: Account,
    data: object,
    cloud: Cloud,
    source: string,
    session: string,
  ): object | Promise<object>;
}

/** By "protocol/name". */
export function rowsOf<Table extends Record<string, Command>>(
  table: Table,
  rows: Rows<Table>,
): [string, Row][] {
  return Object.values(table).flatMap(({ protocol, name, cmd }) => {
    const run = rows[name];
    return run ? [[`${protocol}/${name}`, { cmd, run: run as Row['run'] }] satisfies [string, Row]] : [];
  });
}
