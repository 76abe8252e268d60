import { localTime } from '../../common/localTime';
import { blue, bold, cyan, dim, green, grey, magenta, red, reset, yellow } from './colours';
import { isDevelopment } from './development';
import { GatheredLines } from './GatheredLines';
import { LogSink } from './LogSink';
import { renderForConsole, renderForFile } from './renderValues';

export interface MainLogger {
  /** Only in development. */
  debug(...values: unknown[]): void;
  info(...values: unknown[]): void;
  warn(...values: unknown[]): void;
  error(...values: unknown[]): void;
}

/** The files behind every logger of this process. */
export const logSink = new LogSink();

/** The process waits until a terminal or another program has taken what it prints. */
const printed = new GatheredLines(lines => console.log(lines.slice(0, -1)));

process.on('exit', () => {
  printed.pass();
  logSink.end();
});

const print = (line: string) => printed.add(line, false);
const printAtOnce = (line: string) => {
  printed.pass();
  console.error(line);
};

const levels = {
  debug: { name: 'DEBUG', colour: grey, print },
  info: { name: 'INFO', colour: cyan, print },
  warn: { name: 'WARN', colour: yellow, print: printAtOnce },
  error: { name: 'ERROR', colour: red, print: printAtOnce },
};

/** Each module makes its own, once, with a constant tag. */
export function createMainLogger(tag: string): MainLogger {
  const tagColour = colourOf(tag);
  const at =
    (level: keyof typeof levels) =>
    (...values: unknown[]) => {
      const { name, colour, print } = levels[level];
      const time = localTime(new Date());
      const head = `${dim}${time}${reset} ${colour}${bold}${name.padEnd(5)}${reset} ${tagColour}[${tag}]${reset}`;
      print(`${head} ${renderForConsole(values)}`);
      logSink.appendLogLine('main', name, tag, `${time} ${name} [${tag}] ${renderForFile(values)}`);
    };
  return {
    debug: isDevelopment ? at('debug') : () => {},
    info: at('info'),
    warn: at('warn'),
    error: at('error'),
  };
}

function colourOf(tag: string): string {
  let hash = 0;
  for (let index = 0; index < tag.length; index++) hash = (hash * 31 + tag.charCodeAt(index)) % 2 ** 32;
  return [green, magenta, blue, cyan, yellow][hash % 5] as string;
}
