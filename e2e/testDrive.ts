import { makeIpc } from '../bridge/page/ipc';
import type { PageTransport } from '../bridge/page/transport';
import type { TestCloud } from '../cloud/testCloud';
import { BridgeRegistry } from '../main/bridge/registry';
import { registerAlbumCacheHandlers } from '../main/diskCache/albumCacheHandlers';
import type { DirectoryCache } from '../main/diskCache/DirectoryCache';
import { DiskDatabase } from '../main/diskCache/DiskDatabase';
import { registerDiskCacheHandlers } from '../main/diskCache/diskCacheHandlers';
import type { AccountSwitch } from '../main/signIn/AccountSwitch';
import type {} from '../renderer/drive/diskSlice';
import { DiskLocalStore } from '../renderer/drive/listing/DiskLocalStore';
import { createDiskServiceBundle } from '../renderer/drive/services/createDiskServiceBundle';
import type { UserInfo } from '../renderer/foundation/account/records';
import { userActions } from '../renderer/foundation/account/userSlice';
import { ApiError } from '../renderer/foundation/errors';
import type { ApiClient } from '../renderer/foundation/request/ApiClient';
import { createRequestService } from '../renderer/foundation/request/RequestService';
import { createAppStore } from '../renderer/mainPage/appStore';
import type { ShellPage } from '../shell/types';

/** Sees a command before it is sent, or its answer before the page does, and can hold it up or send it once more. */
type Watch = (command: string, send: () => Promise<unknown>) => unknown;

/** The drive's services of a page without a browser, over a real cloud and the host's real cache. */
export async function openTestDrive(cloud: TestCloud, files = 0, folders = 0) {
  const user = await cloud.user();
  const fill = (path: string, files: number, folders = 0) => user.fill(path, files, { folders });
  const folder = files + folders > 0 ? await fill('/a', files, folders) : user.main;

  const database = new DiskDatabase(':memory:');
  const registry = new BridgeRegistry();
  const directoryCache = { database } as DirectoryCache;
  registerAlbumCacheHandlers({ registry, directoryCache });
  registerDiskCacheHandlers({
    registry,
    directoryCache,
    accountSwitch: { pageMayUseDirectoryCache: () => true } as unknown as AccountSwitch,
  });
  const page = { id: 1, destroyed: false } as ShellPage;
  const transport = {
    request: (channel: string, args: unknown[]) => registry.request(page, channel, args),
    sync: (channel: string, args: unknown[]) => registry.sync(page, channel, args),
  } as unknown as PageTransport;
  const ipc = makeIpc(transport);

  // Pages of other accounts that were left ask on for a while.
  const own = (name: string) => ({ name, uid: user.cookies.get('uid') });
  const drive = {
    user,
    folder,
    own,
    fill,
    database,
    /** The commands sent so far. */
    calls: [] as string[],
    beforeCall: (() => {}) as Watch,
    afterCall: (() => {}) as Watch,
    /** It ignores what uploads say of the file that they replace, and listings tell no versions. */
    isOldService: false,
    refuse: (name: string, retcode = 1000, times?: number) =>
      user.control('PUT', 'faults', [{ match: own(name), retcode, times }]),
    /** The service does what the next such command asks for, but nobody hears of it. */
    loseAnswer: (name: string) =>
      user.control('PUT', 'faults', [{ match: own(name), times: 1, after: true, drop: true }]),
    /** Holds up the next answer to the command, or a later one. */
    holdUp(name: string, turn = 1) {
      let release = () => {};
      const gate = new Promise<void>(resolve => {
        release = resolve;
      });
      let answers = 0;
      drive.afterCall = command => {
        if (command === name && ++answers === turn) return gate;
      };
      return { release, isHeld: () => answers >= turn };
    },
    start,
  };
  const apiClient = {
    serviceNow: Date.now,
    async request({ url, method, body }: { url: string; method: string; body: unknown }) {
      const command = /(\w+)\?/.exec(url)![1]!;
      drive.calls.push(command);
      const asked = drive.isOldService ? withoutVersions(command, body) : body;
      const send = () =>
        user.ask(url, { method, body: asked }).catch(cause => {
          throw new ApiError({ status: 0, url, cause });
        });
      await drive.beforeCall(command, send);
      const reply = await send();
      await drive.afterCall(command, send);
      const data = JSON.parse(reply.body);
      const known = drive.isOldService ? withoutVersions(command, data) : data;
      return { data: known, status: reply.status, headers: {} };
    },
  } as unknown as ApiClient;

  /** A page, as after a restart: what it held in memory is gone. */
  function start() {
    const store = createAppStore();
    store.dispatch(userActions.userFulfilled({ mainDirKey: user.main } as UserInfo));
    let changes = 0;
    const moved: string[] = [];
    const services = createDiskServiceBundle({
      request: createRequestService({ apiClient }),
      ipc,
      localStore: new DiskLocalStore(ipc),
      store,
      siteAddress: '',
      onMutationCompleted: () => void changes++,
      onDirChanged: () => {},
      onItemsRemoved: () => {},
      onItemRenamed: ({ name }) => void moved.push(name),
      onItemsVanished: () => {},
      awaitSaves: async () => {},
      onItemsMoved: items => void moved.push(...items.map(({ name }) => name)),
      getVipState: () => ({ isVip: false, isSuperVip: false }),
      getUid: () => user.cookies.get('uid'),
    });
    return {
      ...services,
      apiClient,
      ipc,
      disk: services.diskService,
      /** As the pages open folders. */
      open: (dirKey: string) => services.diskService.openDir(dirKey, { getAbstractUrl: true }),
      store,
      /** The names of items that open documents follow. */
      moved,
      /** After each, the room that is left is asked for. */
      changes: () => changes,
      shown: () => store.getState().disk,
      names: () => store.getState().disk.current?.items.map(item => item.name) ?? [],
    };
  }
  return drive;
}

/** The answer to an upload has always told the version. */
function withoutVersions(command: string, body: unknown) {
  const unknown = command === 'DiskFileUpload' ? /"(base_|upload_id|upload_turn)/g : /"(file_version)/g;
  return JSON.parse(JSON.stringify(body).replace(unknown, '"other_$1'));
}
