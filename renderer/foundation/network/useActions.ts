import { useMemo, useSyncExternalStore } from 'react';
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

type ActionsOf<Entries> = {
  readonly [Name in keyof Entries]: Entries[Name] extends Entry<infer Args, infer Result>
    ? ScreenAction<Args, Result>
    : Entries[Name];
};

/** One of the entries for `useActions`. */
export const action = <Args extends unknown[], Result>(
  call: Action<Args, Result>,
  options: ActionOptions = {},
): Entry<Args, Result> => ({ call, options });

/**
 * What a screen can do, by name: each action as {state, run, runOrThrow}, and whatever else stands among the entries. An
 * action is made when the screen first asks for it, and only a state that the screen has read draws it anew.
 */
export function useActions<Sources extends unknown[], Entries extends object>(
  entriesOf: (...sources: Sources) => Entries,
  ...sources: Sources
): ActionsOf<Entries> {
  const actions = useMemo(() => new ScreenActions(entriesOf(...sources)), [entriesOf, ...sources]);
  return useSyncExternalStore(actions.follow, actions.current);
}

/** Actions with data beside them: the same object as long as everything in it is the same. */
export function useWithData<Actions extends object, Data extends object>(
  actions: Actions,
  data: Data,
): Actions & Data {
  // A copy would make all actions.
  return useMemo(() => Object.assign(Object.create(actions), data), [actions, ...Object.values(data)]);
}

const idle: ActionState = { status: 'idle' };

export class ScreenActions<Entries extends object> {
  private readonly states = new Map<PropertyKey, ActionState>();
  private readonly seenStates = new Set<PropertyKey>();
  private readonly runs = new Map<PropertyKey, ReturnType<typeof makeRuns>>();
  private readonly made = new Map<PropertyKey, unknown>();
  private changed = () => {};
  private shown: ActionsOf<Entries>;

  constructor(private readonly entries: Entries) {
    this.shown = this.show();
  }

  readonly current = (): ActionsOf<Entries> => this.shown;

  readonly follow = (changed: () => void): (() => void) => {
    this.changed = changed;
    return () => {
      this.changed = () => {};
    };
  };

  private show(): ActionsOf<Entries> {
    return new Proxy(this.entries, {
      get: (entries, name) => this.find(name, entries[name as keyof Entries]),
    }) as ActionsOf<Entries>;
  }

  private find(name: PropertyKey, entry: unknown): unknown {
    if (typeof entry !== 'object' || entry === null || !('call' in entry)) return entry;
    if (!this.made.has(name)) this.made.set(name, this.make(name, entry as Entry<unknown[], unknown>));
    return this.made.get(name);
  }

  private make(name: PropertyKey, { call, options }: Entry<unknown[], unknown>): unknown {
    const { states, seenStates } = this;
    const { skipNetworkCheck = false, silent = false } = options;
    const show = (state: ActionState) => this.change(name, state);
    const runs = this.runs.get(name) ?? makeRuns(call, { skipNetworkCheck, silent, show });
    this.runs.set(name, runs);
    return {
      ...runs,
      get state() {
        seenStates.add(name);
        return states.get(name) ?? idle;
      },
    };
  }

  private change(name: PropertyKey, state: ActionState): void {
    this.states.set(name, state);
    if (!this.seenStates.has(name)) return;
    // Whoever remembers something by the action sees that it is another one.
    this.made.delete(name);
    this.shown = this.show();
    this.changed();
  }
}
