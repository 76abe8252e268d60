import type { Protocol } from './protocol';

interface Crash {
  status: string;
  errorCode: number;
}

/** The browser tells of each page that a process had, all at once. */
const sameProcessMs = 100;

/** Tells each process of pages that dies, once. */
export async function tellDeadProcesses(
  { browser }: Protocol,
  tell: (reason: string, exitCode: number) => void,
): Promise<void> {
  let last: Crash & { at: number } = { status: '', errorCode: 0, at: 0 };
  browser.on<Crash & { targetId: string }>('Target.targetCrashed', ({ status, errorCode }) => {
    const at = performance.now();
    const isTold = status === last.status && errorCode === last.errorCode && at - last.at < sameProcessMs;
    last = { status, errorCode, at };
    if (!isTold) tell(status, errorCode);
  });
  // Else it tells nothing of them.
  await browser.send('Target.setDiscoverTargets', { discover: true });
}
