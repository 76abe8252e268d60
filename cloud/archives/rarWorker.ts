import { parentPort } from 'node:worker_threads';
import { createExtractorFromFile } from 'node-unrar-js';
import type { RarNews, RarOrder } from './openRar';

const tell = (news: RarNews) => parentPort!.postMessage(news);

parentPort!.once('message', async (order: RarOrder) => {
  try {
    await (order.extraction ? extract(order.file, order.extraction) : list(order.file));
    tell({ end: '' });
  } catch (error) {
    tell({ end: (error as Error).message || 'The archive is damaged.' });
  }
});

async function list(filepath: string): Promise<void> {
  const { fileHeaders } = (await createExtractorFromFile({ filepath })).getFileList();
  const entries = [...fileHeaders].map(({ name, unpSize, flags }) => ({
    name,
    isDir: flags.directory,
    size: unpSize,
    isEncrypted: flags.encrypted,
  }));
  tell({ entries });
}

async function extract(filepath: string, { wanted, folder, password }: NonNullable<RarOrder['extraction']>) {
  let place = -1;
  const extractor = await createExtractorFromFile({
    filepath,
    password,
    targetPath: folder,
    filenameTransform: () => String(place),
  });
  const isWanted = () => {
    place += 1;
    return wanted.has(place);
  };
  for (const _ of extractor.extract({ files: isWanted }).files) tell({ place });
}
