/** A program that has the host's parts in it, built as the client is. */
export function buildHost(entry: string, out: string): Promise<unknown>;
export function build(): Promise<void>;
/** The scripts of all threads, without a program around them. */
export function buildThreads(out: string): Promise<unknown>;
