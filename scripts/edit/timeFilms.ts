import { readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { uploadFile } from '../../cloud/client/uploadFile';
import { CloudFiles } from '../../e2e/CloudFiles';
import { until } from '../../e2e/client';
import { Machine } from '../../e2e/machine';
import { FilesPage } from '../drive/FilesPage';
import { median, print } from '../drive/figures';

const runs = 5;
/** Of a colour that nothing else on the screen has. */
const name = '0 magenta.mp4';
/** When a film is opened again sooner, the page takes both for one double click. */
const untilNextOpening = 500;

function showsFilm(machine: Machine): boolean {
  const screen = machine.screenshot();
  const isMagenta = (at: number) => screen[at]! > 240 && screen[at + 1]! < 20 && screen[at + 2]! > 240;
  // Every 100th point is enough; the picture's description stands before the points.
  for (let at = screen.length - 1920 * 1080 * 4; at < screen.length; at += 400)
    if (isMagenta(at)) return true;
  return false;
}

/** From what starts a film to its first picture, beside what mpv alone needs with a file of this machine. */
export async function timeFilms(): Promise<void> {
  const machine = await Machine.start({ display: true });
  const shown = () => until(() => showsFilm(machine));
  const gone = () => until(() => !showsFilm(machine));
  const timed = async (begin: () => unknown, end: () => unknown) => {
    const times: number[] = [];
    while (times.length < runs) {
      const start = performance.now();
      await begin();
      await shown();
      times.push(performance.now() - start);
      await end();
      await gone();
    }
    return median(times);
  };
  try {
    const file = path.join(machine.folder, name);
    const source = 'av://lavfi:color=magenta:size=640x360:duration=60';
    await machine.run('mpv', ['--no-config', source, `--o=${file}`]).ended;
    let own = machine.run('true', []);
    const bare = await timed(
      () => {
        own = machine.run('mpv', ['--no-config', file]);
      },
      () => own.kill(),
    );

    const files = await CloudFiles.of(machine.cloudClient());
    const { pdir_key: folder } = await files.find('帆船.mp4');
    await uploadFile(files.cloud, { folder, name, content: readFileSync(file) });
    const client = await machine.startClient();
    const page = new FilesPage(await client.signIn());
    await page.select(name);
    const close = async () => {
      await page.frame.evaluate(() => vdBridge.player.close());
      await wait(untilNextOpening);
    };
    const play = () => page.press('Enter');
    print('film: first picture, player ready', 'bare', { ms: await timed(play, close), bare });
    const end = async () => {
      machine.run('xdotool', ['search', '--onlyvisible', '--class', 'mpv', 'windowclose']);
      await gone();
      await wait(untilNextOpening);
    };
    await play();
    await shown();
    await end();
    print('film: first picture, player not started', '2 × bare', { ms: await timed(play, end), bare });
  } finally {
    await machine.stop();
  }
}
