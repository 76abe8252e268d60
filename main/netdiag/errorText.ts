export function errorText(error: unknown): string {
  const text = error instanceof Error ? error.message : String(error);
  // Of a failed handshake people need the reason, not where in the library it came up.
  return /:SSL routines:[^:]*:([^:]+)/.exec(text)?.[1] ?? text;
}
