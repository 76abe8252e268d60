import { channels } from '../../bridge/channels';
import type {} from '../../bridge/page/globals';
import { localTime } from '../../common/localTime';
import { findPlatform } from './platform/registry';

type Level = 'info' | 'warn' | 'error';

const levels = {
  info: { label: 'INFO ', colour: '#1677FF' },
  warn: { label: 'WARN ', colour: '#FAAD14' },
  error: { label: 'ERROR', colour: '#F53F3F' },
};
const palette = ['#52C41A', '#722ED1', '#2F54EB', '#13C2C2', '#FA8C16'];

export interface Logger {
  /** Written nowhere. */
  debug(...values: unknown[]): void;
  info(...values: unknown[]): void;
  warn(...values: unknown[]): void;
  error(...values: unknown[]): void;
}

/** Lines go to the page's console, and as plain text to the host's log file of the day. */
export function createLogger(module: string): Logger {
  const colour = colourOf(module);
  const write =
    (level: Level) =>
    (...values: unknown[]) => {
      const time = localTime(new Date());
      const { label, colour: levelColour } = levels[level];
      console[level](
        `%c${time} %c${label}%c [${module}]`,
        'color:#999;',
        `color:${levelColour};font-weight:bold;`,
        `color:${colour};font-weight:bold;`,
        ...values,
      );
      forward(level, module, time, values);
    };
  return { debug: () => {}, info: write('info'), warn: write('warn'), error: write('error') };
}

function forward(level: Level, mod: string, time: string, values: unknown[]): void {
  try {
    // Some pages, such as the one for signing in, have no adapter.
    const ipc = findPlatform()?.ipc ?? globalThis.vdBridge.ipc;
    ipc.send(channels.log.forwardRendererLog, {
      level,
      mod,
      line: `${time} ${values.map(textOf).join(' ')}`,
    });
  } catch {
    // Whoever logs has better things to do than to care for the log.
  }
}

function textOf(value: unknown): string {
  if (value instanceof Error) return value.stack || `${value.name}: ${value.message}`;
  if (typeof value !== 'object' || value === null) return String(value);
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}

export function colourOf(module: string): string {
  let hash = 0;
  for (let at = 0; at < module.length; at++) hash = (Math.imul(hash, 31) + module.charCodeAt(at)) >>> 0;
  return palette[hash % palette.length]!;
}
