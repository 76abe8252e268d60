import { spawn } from 'node:child_process';
import { EventEmitter, once } from 'node:events';
import type { Socket } from 'node:net';
import { createInterface } from 'node:readline';
import { certificateFile } from '../../../engine/trustedCertificates';
import { isLoopback } from '../../../shell/loopback';

const certificates = certificateFile();

/** Nothing of the user's own settings, and no other program that it could call for help. */
const options = [
  '--no-config',
  '--load-scripts=no',
  '--ytdl=no',
  // A film may really be a list of addresses, in one of many formats: none of them is asked.
  '--access-references=no',
  '--demuxer-lavf-o=protocol_whitelist=none',
  // By itself it takes any certificate.
  '--tls-verify=yes',
  ...(certificates ? [`--tls-ca-file=${certificates}`] : []),
  '--idle=yes',
  '--force-window=no',
  '--no-terminal',
  '--vo=gpu,x11,null',
  '--audio-fallback-to-null=yes',
  // It ends with this pipe, whatever becomes of us.
  '--input-ipc-client=fd://3',
];

export interface Film {
  address: URL;
  title: string;
  /** `name=value` */
  cookie: string;
  /** In seconds: how long its server may be silent. */
  patience?: number;
}

/** In seconds. While a film can't be reached, the pauses between two tries grow up to this; then it has ended. */
const longestPause = '60';

/** In percent. What ends before this, with complaints of its decoder, has broken off. */
const nearlyWhole = 90;

interface MpvEvent {
  event?: string;
  /** Why a film has ended. */
  reason?: string;
  /** Who writes a line of the log. */
  prefix?: string;
  /** Of the one property that is observed. */
  data?: number;
}

/** One mpv for one film: with a second one its window can freeze. */
export class Mpv extends EventEmitter<{ ready: []; shown: []; ended: [isOver: boolean] }> {
  state: 'idle' | 'loading' | 'playing' = 'idle';
  private readonly child = spawn('mpv', options, { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] });
  private readonly pipe = this.child.stdio[3] as Socket;
  /** From now on it loads films, or it has ended before. Fails when there is no mpv. */
  readonly started = Promise.all([
    once(this.child, 'spawn'),
    Promise.race([once(this, 'ready'), once(this, 'ended')]),
  ]);
  /** In percent of the film. */
  private position = 0;
  private isDamaged = false;

  constructor() {
    super();
    createInterface({ input: this.pipe })
      .once('line', () => this.emit('ready'))
      .on('line', line => this.hear(JSON.parse(line)))
      .on('error', () => {}); // whoever is killed leaves things unread
    this.child.once('exit', code => this.emit('ended', code === 0));
    this.command(['observe_property', 1, 'percent-pos']);
    this.command(['request_log_messages', 'error']);
  }

  /** Comes back when the film is shown, or when it never will be. */
  async play({ address, title, cookie, patience }: Film): Promise<void> {
    this.state = 'loading';
    const target = new URL(address);
    if (isLoopback(target.hostname)) {
      // Few systems know the names below "localhost".
      this.command(['set_property', 'http-header-fields', [`Host: ${target.host}`]]);
      target.hostname = 'localhost';
    }
    // Not as arguments of the program: every user of the machine can read those. Nor as a header: that would go with
    // the film when its host sends us elsewhere.
    const cookies = `${cookie}; path=/; domain=${target.host}`;
    const reaching = { reconnect_delay_max: longestPause, ...(cookie && { cookies }) };
    this.command(['set_property', 'stream-lavf-o', reaching]);
    if (patience) this.command(['set_property', 'network-timeout', patience]);
    this.command(['set_property', 'force-media-title', title]);
    // A sound would have no window else, and nothing to stop it with.
    // By name: their order has changed.
    this.command({ name: 'loadfile', url: target.href, options: { 'force-window': 'yes' } });
    await Promise.race([once(this, 'shown'), once(this, 'ended')]);
  }

  kill(): void {
    this.child.kill('SIGKILL');
  }

  private command(command: object): void {
    this.pipe.write(`${JSON.stringify({ command })}\n`);
  }

  private hear({ event, reason, prefix, data }: MpvEvent): void {
    if (event === 'file-loaded') {
      this.state = 'playing';
      this.emit('shown');
    }
    if (event === 'property-change') this.position = data ?? this.position;
    if (event === 'log-message' && prefix?.startsWith('ffmpeg')) this.isDamaged = true;
    if (event === 'end-file') this.emit('ended', reason !== 'error' && !this.hasBrokenOff(reason));
  }

  /** It takes a film for over when nothing more of it can be shown. The length of a sound may be a wrong guess. */
  private hasBrokenOff(reason?: string): boolean {
    return reason === 'eof' && this.isDamaged && this.position < nearlyWhole;
  }
}
