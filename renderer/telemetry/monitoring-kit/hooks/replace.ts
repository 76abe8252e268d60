type Method = (...given: never[]) => unknown;

/** Calls go through the given function from now on. To the page it looks as before: a proxy has the original's name. */
export function replace<Name extends string>(
  owner: { [name in Name]: Method },
  name: Name,
  call: (original: Method, self: unknown, given: unknown[]) => unknown,
): void {
  owner[name] = new Proxy(owner[name], { apply: call });
}
