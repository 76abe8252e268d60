import { createHash } from 'node:crypto';
import { createReadStream, existsSync } from 'node:fs';
import { mkdir, readdir, stat } from 'node:fs/promises';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { channels } from '../../bridge/channels';
import type { LocalEntry } from '../../common/fileRecords';
import { HostFailure } from '../../common/hostFailure';
import { isRecord } from '../../common/isRecord';
import type { FileFilter, OpenOptions, Shell } from '../../shell/types';
import { list, text, textOrNothing, texts } from '../bridge/checked';
import type { BridgeRegistry } from '../bridge/registry';
import { createMainLogger } from '../log/logger';
import { assertVolumeMounted } from './assertVolumeMounted';

const log = createMainLogger('ipc:fs');

const images: FileFilter = {
  name: 'Images',
  extensions: ['jpg', 'jpeg', 'png', 'gif', 'webp', 'bmp', 'svg', 'heic', 'heif', 'ico', 'tif', 'tiff'],
};

interface FileHandlerNeeds {
  shell: Shell;
  registry: BridgeRegistry;
  engines: {
    getDownloadService(): {
      /** Answers the path that the file got. */
      writeEmptyFile(file: string, overwrite: boolean, resumePath?: string): Promise<string>;
    };
  };
}

/** Serves local files and the dialogs that choose them. */
export function registerFileHandlers({ shell, registry, engines }: FileHandlerNeeds): void {
  const { fs } = channels;
  const dialogParent = () => shell.windows.focused() ?? undefined;

  registry.handle(fs.pickFiles, async (_page, options) => {
    const { openDirectory, multiple, imageOnly, defaultPath } = Object(options);
    const filePaths = await shell.dialogs.open(
      {
        wanted: wantedBy(Boolean(openDirectory), Boolean(multiple)),
        filters: imageOnly ? [images] : undefined,
        defaultPath: textOrNothing(defaultPath),
      },
      dialogParent(),
    );
    return { canceled: !filePaths.length, filePaths };
  });
  registry.handle(fs.showSaveDialog, async (_page, options) => {
    const { title, defaultPath, filters } = Object(options);
    const filePath = await shell.dialogs.save(
      {
        title: textOrNothing(title),
        defaultPath: textOrNothing(defaultPath),
        filters: Array.isArray(filters) ? filters.filter(isRecord).map(toFilter) : undefined,
      },
      dialogParent(),
    );
    return { canceled: filePath === null, filePath: filePath ?? '' };
  });
  registry.handle(fs.showItemInFolder, (_page, file) => shell.desktop.showItemInFolder(text(file)));

  registry.handle(fs.readDir, async (_page, folder) => {
    const names = await readdir(text(folder));
    return Promise.all(names.map(name => readEntry(folder, name)));
  });
  registry.handle(fs.areFolders, (_page, paths) => Promise.all(texts(paths).map(isFolder)));
  registry.answerSync(fs.existsSync, (_page, file) => existsSync(file));
  registry.answerSync(fs.getTempDir, () => path.join(shell.app.folder('temp'), 'harbel-cache'));
  registry.handle(fs.calcSha1, async (_page, file) => {
    const hash = createHash('sha1');
    await pipeline(createReadStream(text(file)), hash);
    return hash.digest('hex');
  });

  registry.handle(fs.ensureDir, async (_page, folder) => {
    if (typeof folder !== 'string' || !path.isAbsolute(folder)) throw new HostFailure('download/bad-target');
    assertVolumeMounted(folder);
    await mkdir(folder, { recursive: true });
  });
  registry.handle(fs.writeEmptyFile, async (_page, file, overwrite, resumePath) => {
    if (typeof file !== 'string' || !path.isAbsolute(file)) throw new HostFailure('download/bad-target');
    return engines.getDownloadService().writeEmptyFile(file, overwrite === true, textOrNothing(resumePath));
  });
  registry.handle(fs.trashFiles, async (_page, files) => {
    for (const file of texts(files)) {
      try {
        await shell.desktop.trash(file);
      } catch (error) {
        log.warn('[trashFiles] 移入回收站失败:', file, error);
      }
    }
  });
}

/** Several folders are chosen for uploads only, and a single one only as the place for files. */
function wantedBy(openDirectory: boolean, multiple: boolean): OpenOptions['wanted'] {
  if (openDirectory) return multiple ? 'foldersToUpload' : 'folderToSaveIn';
  return multiple ? 'files' : 'file';
}

const toFilter = ({ name, extensions }: Record<string, unknown>): FileFilter => ({
  name: String(name ?? ''),
  extensions: list(extensions).map(String),
});

const isFolder = (file: string): Promise<boolean> =>
  stat(file).then(
    status => status.isDirectory(),
    () => false,
  );

async function readEntry(folder: string, name: string): Promise<LocalEntry> {
  const entry = path.join(folder, name);
  const status = await stat(entry);
  return {
    name,
    path: entry,
    size: status.size,
    isDirectory: status.isDirectory(),
    modifiedTime: status.mtimeMs,
  };
}
