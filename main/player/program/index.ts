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

function startMpv(): Mpv {
  const started = new Mpv();
  started.once('ended', isOver => {
    if (started !== mpv) return;
    if (isOver) end(0);
    end(1, "mpv can't show the film");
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

async function play(film: PlayRecord): Promise<void> {
  endFilm();
  const address = film.highdefinition_url || film.original_url;
  // mpv opens files of this machine, too.
  if (!/^https?:/i.test(address) || !URL.canParse(address)) end(1, 'A film needs a web address');
  await mpv.play({ address: new URL(address), title: film.filename, cookie: film.cookie });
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
