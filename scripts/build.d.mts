/** A program that has the host's parts in it, built as the client is. */
export function buildHost(entry: string, out: string): Promise<unknown>;
export function build(): Promise<void>;
