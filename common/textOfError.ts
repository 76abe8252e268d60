/** Of whatever was thrown: for logs and programmers, not for people. */
export const textOfError = (error: unknown): string =>
  error instanceof Error ? error.message : String(error);
