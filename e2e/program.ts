import { type ChildProcess, spawn } from 'node:child_process';
import { stripVTControlCharacters } from 'node:util';

/** A program that a journey has started, with all that it printed so far. */
export class Program {
  output = '';
  /** The exit code, or null when a signal ended it. */
  readonly ended: Promise<number | null>;
  private readonly child: ChildProcess;
  private readonly waiting = new Set<() => void>();

  constructor(command: string, args: string[], env: NodeJS.ProcessEnv) {
    // In a process group of its own, which can be ended as a whole.
    this.child = spawn(command, args, { env, detached: true, stdio: ['ignore', 'pipe', 'pipe'] });
    for (const stream of [this.child.stdout!, this.child.stderr!])
      stream.setEncoding('utf8').on('data', (text: string) => {
        this.output += stripVTControlCharacters(text);
        for (const look of this.waiting) look();
      });
    // Also when the journey is broken off.
    const killGroup = () => this.killGroup();
    process.once('exit', killGroup);
    this.ended = new Promise((resolve, reject) => {
      this.child.on('exit', code => {
        process.off('exit', killGroup);
        resolve(code);
      });
      this.child.on('error', reject);
    });
  }

  get pid(): number {
    return this.child.pid!;
  }

  /** Waits until this stands in the output behind the given position. */
  async prints(pattern: RegExp, from = 0): Promise<RegExpExecArray> {
    let stop = () => {};
    const found = new Promise<RegExpExecArray>(resolve => {
      const look = () => {
        const match = pattern.exec(this.output.slice(from));
        if (match) resolve(match);
      };
      this.waiting.add(look);
      stop = () => this.waiting.delete(look);
      look();
    });
    const ended = this.ended.then(code => {
      throw new Error(`Ended with ${code} without printing ${pattern}:\n${this.output}`);
    });
    return Promise.race([found, ended]).finally(stop);
  }

  signal(name: NodeJS.Signals): void {
    this.child.kill(name);
  }

  /** Ends it and what it started, whatever state they are in. */
  async kill(): Promise<void> {
    this.killGroup();
    await this.ended;
  }

  private killGroup(): void {
    // The system may have given the number of an ended program to another one, even to another journey's client.
    if (this.child.exitCode !== null || this.child.signalCode !== null) return;
    try {
      process.kill(-this.pid, 'SIGKILL');
    } catch {
      // It has ended by itself.
    }
  }
}
