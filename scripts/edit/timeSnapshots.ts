import { spawnSync } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as wait } from 'node:timers/promises';
import { makeConfig } from '../../common/config';
import { HashThreads } from '../../engine';
import { EditStorage } from '../../main/nativeOpen/EditStorage';
import { FileWatcher } from '../../main/nativeOpen/programs/FileWatcher';
import { ProcessDetector } from '../../main/nativeOpen/programs/ProcessDetector';
import { fileVersionOf } from '../../main/nativeOpen/records/fileVersion';
import { saveRecord } from '../../main/nativeOpen/saveRecord';
import { median, print } from '../drive/figures';

const runs = 5;
const watches = 20;
const target = { fileId: 'f', fileName: 'a.txt', pdirKey: '', ppdirKey: '' };

/** What the host does for a large save, beside the commands that do the same, and what open documents cost it. */
export async function timeSnapshots(): Promise<void> {
  const userData = mkdtempSync(path.join(tmpdir(), 'harbel-bench-'));
  const threads = new HashThreads();
  try {
    const { sessions, backups } = new EditStorage(userData, threads).of('7');
    const makeCopy = (content: Buffer | string) => {
      const uuid = randomUUID();
      const localPath = path.join(sessions.rootDir, uuid, target.fileName);
      mkdirSync(path.dirname(localPath), { recursive: true });
      writeFileSync(localPath, content, { flush: true });
      return { ...target, uuid, localPath };
    };
    const copy = makeCopy(Buffer.alloc(500 * 1024 * 1024, 'text'));
    saveRecord(sessions, copy);
    const times: number[] = [];
    const bare: number[] = [];
    let longest = 0;
    for (let run = 0; run < runs; run++) {
      const same = path.join(userData, 'same');
      let began = performance.now();
      spawnSync('sh', ['-c', 'cp "$0" "$1" && sync "$1" && sha1sum "$1"', copy.localPath, same]);
      bare.push(performance.now() - began);
      rmSync(same);

      const delay = monitorEventLoopDelay({ resolution: 1 });
      delay.enable();
      await wait(20);
      delay.reset();
      began = performance.now();
      const { change } = await backups.freeze(copy.uuid, target);
      times.push(performance.now() - began);
      delay.disable();
      longest = Math.max(longest, delay.max / 1e6);
      await backups.cleanup(change.backupPath);
    }
    print('500 MB save: snapshot; host blocked', '1 × cp + sha1sum; 50', {
      ms: median(times),
      bare: median(bare),
      longest,
    });

    const watcher = new FileWatcher(new ProcessDetector(), makeConfig(0).editWatch);
    const files = Array.from({ length: watches }, (_, index) => {
      const { localPath } = makeCopy('text');
      return {
        fileId: String(index),
        parentDir: path.dirname(localPath),
        localPath,
        appName: 'system',
        initialStat: fileVersionOf(statSync(localPath)),
        onChanged() {},
        onFileBeside() {},
        onFileGone() {},
        onClosed() {},
      };
    });
    watcher.addWatches(files);
    await wait(5000);
    const before = process.cpuUsage();
    await wait(20_000);
    const { user, system } = process.cpuUsage(before);
    print(`${watches} open documents: processor time a minute`, '600', { ms: ((user + system) / 1000) * 3 });
    watcher.dispose();
  } finally {
    await threads.end();
    rmSync(userData, { recursive: true });
  }
}
