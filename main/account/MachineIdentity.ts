import { execFile, execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { promisify } from 'node:util';
import { createMainLogger } from '../log/logger';

const log = createMainLogger('machineId');

/** Where a system keeps its own id: a command whose output holds it, or files. */
type Source =
  | { command: string; args: string[]; pattern: RegExp; missing: string }
  | { files: string[]; missing: string };

const sources: Partial<Record<NodeJS.Platform, Source>> = {
  darwin: {
    command: 'ioreg',
    args: ['-rd1', '-c', 'IOPlatformExpertDevice'],
    pattern: /"IOPlatformUUID"\s*=\s*"([^"]+)"/,
    missing: 'ioreg 输出未匹配到 IOPlatformUUID',
  },
  win32: {
    command: 'reg',
    args: ['query', 'HKLM\\SOFTWARE\\Microsoft\\Cryptography', '/v', 'MachineGuid'],
    pattern: /MachineGuid\s+REG_SZ\s+([0-9a-f-]+)/i,
    missing: 'reg query 输出未匹配到 MachineGuid',
  },
  linux: {
    files: ['/etc/machine-id', '/var/lib/dbus/machine-id'],
    missing: 'Linux machine-id 文件均不存在或为空',
  },
};

const commandLimitMs = 5000;

/** The system's own id of this computer; it binds what we seal to the machine. */
export class MachineIdentity {
  private known?: string;
  private isStandIn = false;

  /** Without an id of the system, the device id stands in for it. */
  constructor(
    private readonly deviceId: () => string,
    private readonly platform: NodeJS.Platform = process.platform,
    private readonly source = sources[platform],
  ) {}

  /** The system told no id this time, and perhaps did before: what was sealed with that can't be opened in this run. */
  get isUncertain(): boolean {
    return this.isStandIn;
  }

  getMachineIdSync(): string {
    return this.known ?? this.keep(this.attempt(() => this.lookUp()));
  }

  async getMachineId(): Promise<string> {
    if (this.known !== undefined) return this.known;
    const source = this.source;
    if (!source || 'files' in source) return this.getMachineIdSync();
    try {
      const running = promisify(execFile)(source.command, source.args, {
        encoding: 'utf8',
        timeout: commandLimitMs,
        windowsHide: true,
      });
      running.child.stdin?.end();
      const { stdout } = await running;
      return this.known ?? this.keep(this.match(source, stdout));
    } catch (error) {
      return this.known ?? this.keep(this.fail(error));
    }
  }

  private lookUp(): string | undefined {
    const source = this.source;
    if (!source) {
      log.info(`未识别的平台: ${this.platform}`);
      return undefined;
    }
    if ('command' in source) {
      const output = execFileSync(source.command, source.args, {
        encoding: 'utf8',
        timeout: commandLimitMs,
        stdio: ['ignore', 'pipe', 'ignore'],
      });
      return this.match(source, output);
    }
    for (const file of source.files) {
      const id = readIfThere(file).trim();
      if (id) return id;
    }
    log.info(source.missing);
    return undefined;
  }

  private match(source: Extract<Source, { pattern: RegExp }>, output: string): string | undefined {
    const id = source.pattern.exec(output)?.[1]?.trim();
    if (!id) log.info(source.missing);
    return id || undefined;
  }

  private attempt(lookUp: () => string | undefined): string | undefined {
    try {
      return lookUp();
    } catch (error) {
      return this.fail(error);
    }
  }

  private fail(error: unknown): undefined {
    log.info('机器标识获取抛错，回退 fallbackId:', error);
  }

  private keep(id: string | undefined): string {
    this.isStandIn = id === undefined;
    if (this.isStandIn) log.info('机器标识回退 fallbackId');
    this.known = id ?? this.deviceId();
    return this.known;
  }
}

function readIfThere(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return '';
    throw error;
  }
}
