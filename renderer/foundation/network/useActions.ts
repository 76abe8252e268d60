import { useMemo, useReducer } from 'react';
import { type Action, type ActionState, type AsyncActionOptions, makeRuns } from './useAsyncAction';

type ActionOptions = Omit<AsyncActionOptions, 'trackState'>;

interface Entry<Args extends unknown[], Result> {
  call: Action<Args, Result>;
  options: ActionOptions;
}

export interface ScreenAction<Args extends unknown[], Result> {
  readonly state: ActionState;
  run(...args: Args): Promise<Result | undefined>;
  runOrThrow(...args: Args): Promise<Result | undefined>;
}

/** One of the entries for `useActions`. */
export const action = <Args extends unknown[], Result>(
  call: Action<Args, Result>,
  options: ActionOptions = {},
): Entry<Args, Result> => ({ call, options });

type EntriesOf<Service, Name extends keyof Service> = {
  readonly [Each in Name]: Service[Each] extends (...args: infer Args) => infer Result
    ? Entry<Args, Awaited<Result>>
    : never;
};

/** An entry for each of these methods of a service, by the same name: an editor leads from a screen to the method. */
export function methods<Service, Name extends keyof Service>(
  service: Service,
  names: readonly Name[],
  options?: ActionOptions,
): EntriesOf<Service, Name> {
  const entryOf = (name: Name) =>
    action(
      async (...args) => (service[name] as (...args: unknown[]) => unknown).apply(service, args),
      options,
    );
  return Object.fromEntries(names.map(name => [name, entryOf(name)])) as EntriesOf<Service, Name>;
}

type ActionsOf<Entries> = {
  readonly [Name in keyof Entries]: Entries[Name] extends Entry<infer Args, infer Result>
    ? ScreenAction<Args, Result>
    : Entries[Name];
};

/** What a screen can do, by name: each entry as {state, run, runOrThrow}, and whatever else stands among them. */
export function useActions<Sources extends unknown[], Entries extends object>(
  entriesOf: (...sources: Sources) => Entries,
  ...sources: Sources
): ActionsOf<Entries> {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  return useMemo(() => makeActions(entriesOf(...sources), redraw), [entriesOf, ...sources]);
}

export const makeActions = <Entries extends object>(entries: Entries, redraw: () => void) =>
  Object.fromEntries(
    Object.entries(entries).map(([name, entry]) => [
      name,
      isEntry(entry) ? makeAction(entry, redraw) : entry,
    ]),
  ) as ActionsOf<Entries>;

const isEntry = (entry: unknown): entry is Entry<unknown[], unknown> =>
  typeof entry === 'object' && entry !== null && 'call' in entry;

/** Only a state that the screen has read draws it anew. */
function makeAction({ call, options }: Entry<unknown[], unknown>, redraw: () => void) {
  let state: ActionState = { status: 'idle' };
  let isShown = false;
  const { skipNetworkCheck = false, silent = false } = options;
  const runs = makeRuns(call, {
    skipNetworkCheck,
    silent,
    show(next) {
      state = next;
      if (isShown) redraw();
    },
  });
  return {
    ...runs,
    get state() {
      isShown = true;
      return state;
    },
  };
}

/** Actions with data beside them: the same object as long as everything in it is the same. */
export const useWithData = <Actions extends object, Data extends object>(
  actions: Actions,
  data: Data,
): Actions & Data => useMemo(() => ({ ...actions, ...data }), [actions, ...Object.values(data)]);
