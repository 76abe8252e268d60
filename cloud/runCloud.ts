import { readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { makeConfig } from '../common/config';
import { giveUpAfter } from '../common/limit';
import { ArchiveShelf } from './archives/ArchiveShelf';
import { Unpackings } from './archives/Unpackings';
import { CannotStart } from './CannotStart';
import { CodeGuard } from './CodeGuard';
import { ReportTable } from './collectors/ReportTable';
import { Control } from './control/Control';
import { fillAtFirstStart } from './firstStart';
import { OfficePages } from './media/OfficePages';
import { PdfConversions } from './media/PdfConversions';
import { PictureReader } from './media/PictureReader';
import { ScaledPictures } from './media/ScaledPictures';
import { OfflineDownloads } from './offline/OfflineDownloads';
import { startNameServer } from './outside/nameServer';
import { routesOf } from './routes';
import { SignedLinks } from './SignedLinks';
import { DocumentPasses } from './safebox/DocumentPasses';
import { SafeKeys } from './safebox/SafeKeys';
import { VerifyCodes } from './safebox/VerifyCodes';
import { cloudAt, listen, PortTakenError, serve } from './server';
import { FolderInUseError } from './store/database';
import { Store } from './store/Store';
import { UpdateOffers } from './updates/UpdateOffers';

export interface RunningCloud {
  port: number;
  /** Nothing is ended when the cloud ran already. */
  stop(): void;
}

interface Options {
  folder: string;
  /** 0 takes the port that this folder's cloud had before, since clients keep addresses, or else a free one. */
  port: number;
  log(line: string): void;
}

/** One cloud works on a folder: a second one answers how to reach the first. */
export async function runCloud({ folder, port: wanted, log }: Options): Promise<RunningCloud> {
  const store = await storeOrPort(folder);
  if (typeof store === 'number') return { port: store, stop() {} };
  try {
    fillAtFirstStart(store);
    store.tidy();
    const { server, port } = await listenAgain(wanted, readNote(folder)?.port);
    const control = new Control();
    const config = makeConfig(port);
    const cloud = {
      store,
      config,
      reports: new ReportTable(folder),
      control,
      links: new SignedLinks(store.secret('links')),
      codes: new CodeGuard(store.clock, store.shares),
      safeKeys: new SafeKeys(),
      documentPasses: new DocumentPasses(),
      verifyCodes: new VerifyCodes(store.clock),
      offline: new OfflineDownloads(store, path.join(folder, 'offline')),
      officePages: new OfficePages(store.blobs, store.pdfs),
      pdfConversions: new PdfConversions(store, control.pace),
      pictureReader: new PictureReader(store),
      scaledPictures: new ScaledPictures(store.blobs, store.scaled),
      archives: new ArchiveShelf(store.blobs),
      unpackings: new Unpackings(store, path.join(folder, 'unpacking'), control.pace),
      updateOffers: new UpdateOffers({ folder: path.join(folder, 'updates'), config, clock: store.clock }),
    };
    serve(server, routesOf(cloud), cloud, log);
    notePort(folder, port);
    const stops = [
      cloud.offline.start(),
      cloud.unpackings.start(),
      cloud.pictureReader.start(),
      startNameServer(port),
      store.dropUnusedContents(),
      store.saveRegularly(),
    ];
    return {
      port,
      stop() {
        for (const stop of stops) stop();
        cloud.pdfConversions.stop();
        server.close();
        server.closeAllConnections();
        cloud.reports.close();
        store.close();
      },
    };
  } catch (error) {
    store.close();
    if (error instanceof PortTakenError && (await cloudAt(wanted))) return { port: wanted, stop() {} };
    throw error;
  }
}

async function listenAgain(wanted: number, before: number | undefined) {
  if (wanted || !before) return listen(wanted);
  try {
    return await listen(before);
  } catch (error) {
    if (error instanceof PortTakenError) return listen(0);
    throw error;
  }
}

/** A slow machine needs half of it to start a cloud. */
const patienceMs = 60_000;

/** The folder's contents, or the port of the cloud that works on them; that one may be just starting or ending. */
async function storeOrPort(folder: string): Promise<Store | number> {
  let isLate = false;
  const stopLimit = giveUpAfter(patienceMs, () => {
    isLate = true;
  });
  try {
    while (!isLate) {
      try {
        return new Store(folder);
      } catch (error) {
        if (!(error instanceof FolderInUseError)) throw error;
      }
      const note = readNote(folder);
      if (note && (await cloudAt(note.port)) === note.pid) return note.port;
      await wait(200);
    }
  } finally {
    stopLimit();
  }
  throw new CannotStart(`Another cloud works on ${folder} and does not answer. End it, then start again.`);
}

const noteOf = (folder: string) => path.join(folder, 'cloud.json');

function readNote(folder: string): { pid: number; port: number } | undefined {
  try {
    return JSON.parse(readFileSync(noteOf(folder), 'utf8'));
  } catch {
    return undefined;
  }
}

function notePort(folder: string, port: number): void {
  const draft = `${noteOf(folder)}.tmp`;
  writeFileSync(draft, JSON.stringify({ pid: process.pid, port }));
  renameSync(draft, noteOf(folder));
}
