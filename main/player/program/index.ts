import { connect } from 'node:net';
import { pipeline } from 'node:stream';
import { text } from 'node:stream/consumers';
import {
  encodePlayerFrame,
  nothingPlays,
  PlayerCommand,
  type PlayerFrame,
  PlayerFrameFlag,
  PlayerFrameType,
} from '../IPCProtocol';
import { IPCStream } from '../IPCStream';
import type { PlayRecord } from '../NativePlayer';
import { Mpv } from './Mpv';

// Shows a film whenever the host asks for one over its socket, and ends with it. The host knows it by the word that came
// on the standard input. Only when the film was over, or its user has closed it, the exit code is 0. What goes to the
// standard error is logged: no addresses go there.

function end(code: number, reason?: string): never {
  if (reason) console.error(reason);
  process.exit(code);
}

/** In seconds, for a server while there is another address. The host gives up after half a minute. */
const patience = 10;

const cannotShow = "mpv can't show the film";

function startMpv(): Mpv {
  const started = new Mpv();
  started.once('ended', isOver => {
    if (started !== mpv) return;
    if (isOver) end(0);
    // While it loads, there may be another address.
    if (started.state !== 'loading') end(1, cannotShow);
  });
  return started;
}

let mpv = startMpv();
await mpv.started.catch(error => end(nothingPlays, `mpv can't be started: ${error.code}`));

function endFilm(): void {
  if (mpv.state === 'idle') return;
  const old = mpv;
  mpv = startMpv();
  old.kill();
}

/** The service's own copy of a film may be one that mpv can't have. Then the film itself is played. */
async function play(film: PlayRecord): Promise<void> {
  const addresses = [film.highdefinition_url, film.original_url]
    // mpv opens files of this machine, too.
    .filter(address => /^https?:/i.test(address) && URL.canParse(address));
  if (!addresses.length) end(1, 'A film needs a web address');
  for (const address of addresses) {
    endFilm();
    const player = mpv;
    await player.play({
      address: new URL(address),
      title: film.filename,
      cookie: film.cookie,
      patience: address === addresses.at(-1) ? undefined : patience,
    });
    if (player.state === 'playing' || player !== mpv) return;
  }
  end(1, cannotShow);
}

async function serve({ id, flag, data }: PlayerFrame): Promise<void> {
  if (flag !== PlayerFrameFlag.REQUEST) return;
  const { cmd, data: film } = JSON.parse(data);
  if (cmd === PlayerCommand.REQUEST_PLAY_VIDEO) await play(film);
  if (cmd === PlayerCommand.REQUEST_VIDEO_CLOSE) {
    endFilm();
    // The host waits less long for a film than for a start.
    await mpv.started;
  }
  host.write(
    encodePlayerFrame({
      id,
      type: PlayerFrameType.VIDEO_PLAY,
      flag: PlayerFrameFlag.RESPONSE,
      data: JSON.stringify({ cmd, data: null }),
    }),
  );
}

const word = await text(process.stdin);
const host = connect(process.env.VD_PLAYER_SOCKET ?? '');
host.write(word);
pipeline(host, new IPCStream(frame => void serve(frame)), () => end(0));
