import { createMainLogger } from '../log/logger';

const log = createMainLogger('startup');

/** Tells in the log how long the client takes to start, and where the time goes. */
export class StartupTrace {
  private readonly origin = performance.now();

  markStartup(name: string, durationMs?: number): void {
    log.info(name, {
      elapsedMs: Math.round(performance.now() - this.origin),
      processUptimeMs: Math.round(process.uptime() * 1000),
      ...(durationMs !== undefined && { durationMs: Math.round(durationMs) }),
    });
  }

  /** Marks the end of a step, also when it fails. */
  async timeStartupStep<Result>(name: string, step: () => Result | Promise<Result>): Promise<Result> {
    const began = performance.now();
    try {
      return await step();
    } finally {
      this.markStartup(name, performance.now() - began);
    }
  }
}
