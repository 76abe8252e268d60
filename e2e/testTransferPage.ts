import { randomUUID } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { channels } from '../bridge/channels';
import { downloadFile } from '../cloud/client/downloadFile';
import type { TestCloud } from '../cloud/testCloud';
import type { DiskItem } from '../common/diskItem';
import { createDirPages } from '../renderer/transfer/download/createDirPages';
import { TransferPersistence } from '../renderer/transfer/persistence/TransferPersistence';
import { createTransferServiceBundle } from '../renderer/transfer/service/createTransferServiceBundle';
import { openTestDrive } from './testDrive';
import { startTestTransferHost } from './testTransferHost';

type Needs = Parameters<typeof createTransferServiceBundle>[0];

const nobody = () => {};

/** The transfers of a page without a browser, over a real cloud and the host's real engines. */
export async function openTestTransferPage(
  cloud: TestCloud,
  more: Partial<Pick<Needs, 'getSafeToken' | 'editSaves'>> = {},
) {
  const folder = mkdtempSync(path.join(tmpdir(), 'harbel-transfers-'));
  const drive = await openTestDrive(cloud);
  const host = startTestTransferHost(folder);
  const { platform } = host;
  /** What a person is told. */
  const told: string[] = [];
  /** Why attempts were given up, as it is reported. */
  const givenUp: string[] = [];
  const { diskService, downloadService, apiClient, store } = drive.start();
  const kept = new Map<string, string>();
  const persistence = new TransferPersistence(
    {
      getString: key => kept.get(key),
      setString: (key, value) => void kept.set(key, value),
      removeKey: key => void kept.delete(key),
    },
    () => transferService.noteUnlisted(),
    taskIds => platform.ipc.send(channels.download.forgetTargets, taskIds),
  );
  persistence.setUid('7');
  const needs: Needs = {
    platform,
    apiClient,
    defaultAppId: 0,
    getUid: () => '7',
    dispatch: store.dispatch,
    getState: store.getState,
    uploadSchedulerOptions: {},
    schedulerOptions: { maxPrefetch: 8, maxDownload: 3, prefetchBatchSize: 10, nativeQueueBuffer: 40 },
    schedulerDeps: {
      diskDownloadService: downloadService,
      diskApi: createDirPages(diskService, downloadService),
      isStillEmpty: async () => true,
      onCreateDir: platform.fs.ensureDir,
      onWriteEmptyFile: platform.fs.writeEmptyFile,
    },
    persistenceCallbacks: {
      ...persistence,
      persistUploadRetryBackup: () => writeLists(),
      writeSoon: () => void writeLists(),
    },
    createCloudDir: async (parent, name, above) => ({
      dirKey: (await diskService.createFolder(parent, name, above)).key,
    }),
    isInBin: dirKeys => diskService.isInBin(dirKeys),
    queryDirContent: dirKey => diskService.queryDirContent(dirKey),
    findFiles: (dirKey, names) => diskService.findFiles(dirKey, names),
    getSafeToken: () => null,
    editSaves: {} as Needs['editSaves'],
    ...more,
    onSafeBoxFailure: nobody,
    onUploadCompleted: nobody,
    onUploadFailed: nobody,
    onDownloadCompleted: nobody,
    onOfflineTaskCompleted: nobody,
    onTaskDismissed: nobody,
    onIntentFailed: nobody,
    onAttemptStarted: nobody,
    onAttemptResult: nobody,
    onBatchSettled: nobody,
    onAttemptCancelled: ({ reason }) => givenUp.push(reason),
    onDownloadBatchCompleted: ({ count, failedCount = 0 }) =>
      told.push(`${count} down, ${failedCount} failed`),
    onDownloadBatchFailed: ({ count }) => told.push(`${count} not down`),
    onUploadBatchCompleted: ({ count, failedCount = 0 }) => told.push(`${count} up, ${failedCount} failed`),
    onUploadBatchFailed: ({ count }) => told.push(`${count} not up`),
  };
  let { transferService, uploadService } = createTransferServiceBundle(needs);
  const writeLists = () => persistence.flush(store.getState().transfer);
  const hydrate = () => {
    const kept = persistence.hydrate(store.dispatch);
    transferService.recovery.hydrateContexts(
      kept.uploadContexts,
      kept.downloadContexts,
      kept.downloadPendingInputs,
      kept.uploadFolders,
    );
  };
  /** The next run knows only what was kept. */
  const restart = () => {
    transferService.dispose();
    ({ transferService, uploadService } = createTransferServiceBundle(needs));
    hydrate();
  };
  const place = () => ({ pdirKey: drive.user.main, ppdirKey: '', targetPath: 'Harbel' });
  const rows = () => {
    const { uploads, downloads } = store.getState().transfer;
    return [...uploads, ...downloads];
  };
  return {
    folder,
    drive,
    diskService,
    downloadService,
    host,
    store,
    told,
    givenUp,
    rows,
    get transfers() {
      return transferService;
    },
    disk: diskService,
    get instantUploads() {
      return uploadService;
    },
    /** By name, as the lists show them. */
    row: (name: string) => rows().find(task => task.name === name),
    statuses: () => Object.fromEntries(rows().map(({ name, status }) => [name, status])),
    download: (items: DiskItem[]) =>
      transferService.scheduleDownload(
        items.map(item => ({ taskId: randomUUID(), item, savePath: folder, createdAt: Date.now() })),
      ),
    items: () => diskService.queryDirContent(drive.user.main),
    /** What lies in the drive, by name. */
    async contents(): Promise<Record<string, string>> {
      const { user } = drive;
      const found = (await diskService.queryDirContent(user.main)).map(async ({ key, name }) => [
        name,
        String(await downloadFile(user, user.main, key)),
      ]);
      return Object.fromEntries(await Promise.all(found));
    },
    /** Writes a file on this machine, in a folder of its own if told. */
    file(name: string, content: string, inFolder = 'source'): string {
      const at = path.join(folder, inFolder, name);
      mkdirSync(path.dirname(at), { recursive: true });
      writeFileSync(at, content);
      return at;
    },
    upload: (...filePaths: string[]) => transferService.addUpload({ ...place(), filePaths }),
    /** Uploads in the place of files with the same names. */
    replace: (...filePaths: string[]) =>
      transferService.addUpload({ ...place(), filePaths, fileExistOption: 1 }),
    /** As the client does from time to time. */
    writeLists,
    /** How many letters the next run finds. */
    keptLength: () => [...kept.values()].join('').length,
    /** The lists as another run would find them. */
    restoreLists() {
      writeLists();
      hydrate();
    },
    /** After a kill that left no time to write the lists. */
    restart,
    /** The same after a kill. */
    restartKilled() {
      writeLists();
      restart();
    },
    async stop() {
      transferService.dispose();
      await host.stop();
      rmSync(folder, { recursive: true });
    },
  };
}
