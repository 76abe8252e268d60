import type { TabInfo, WindowEvent } from '../../common/bridgeRecords';
import { channels, deepLinkChannel } from '../channels';
import { makeDragDrop } from './dragDrop';
import { makeIpc } from './ipc';
import { methodsOver } from './methods';
import type { PageTransport } from './transport';

export type VdBridge = ReturnType<typeof makeVdBridge>;

/** The object through which pages reach the host. The numbers say how many arguments a method passes on. */
export function makeVdBridge(transport: PageTransport) {
  const { requests, reads, request, order, send, listen, listenLate } = methodsOver(transport);
  const onWindowEvent = listen(channels.window.eventBroadcast);
  const onTabEvent = listen(channels.tab.eventBroadcast);

  return {
    auth: requests(channels.auth, { getCurrentUser: 0, getCredential: 0, logout: 0 }),
    fs: {
      ...requests(channels.fs, {
        pickFiles: 1,
        showItemInFolder: 1,
        showSaveDialog: 1,
        readDir: 1,
        calcSha1: 1,
        ensureDir: 1,
        writeEmptyFile: 3,
      }),
      ...reads(channels.fs, { existsSync: 1, getTempDir: 0 }),
    },
    ipc: makeIpc(transport),
    clipboard: {
      ...requests(channels.clipboard, {
        readText: 0,
        writeText: 1,
        readFilePaths: 0,
        writeFilePaths: 1,
        nativeCopy: 1,
        nativeCut: 1,
        nativePaste: 0,
        nativeGetPasteValue: 0,
        nativeHandOver: 2,
      }),
      canNativePaste: request(channels.clipboard.nativeCanPaste, 0),
      onPasteReceived: listen(channels.clipboard.onPasteReceived),
      onClipboardChanged: listen(channels.clipboard.onClipboardChanged),
    },
    window: {
      minimize: order(channels.window.minimize),
      maximize: order(channels.window.maximize),
      unmaximize: order(channels.window.unmaximize),
      close: order(channels.window.close),
      isMaximized: request(channels.window.isMaximized, 0),
      on: (eventName: WindowEvent, callback: () => void) =>
        onWindowEvent(event => {
          if (event === eventName) callback();
        }),
      startDragging: send(channels.window.startDragging, 2),
      stopDragging: send(channels.window.stopDragging, 0),
    },
    network: {
      ...requests(channels.network, {
        getNetworkState: 0,
        request: 1,
        download: 2,
        cancelDownload: 1,
        pauseDownload: 1,
        resumeDownload: 1,
        getProxyConfig: 0,
        setProxyConfig: 1,
      }),
      onNetworkEvent: listen(channels.network.eventBroadcast),
    },
    upload: {
      ...requests(channels.upload, {
        addTasks: 2,
        start: 1,
        startAll: 0,
        pause: 1,
        pauseAll: 0,
        cancel: 1,
        cancelAll: 0,
        retry: 1,
        remove: 1,
        getTask: 1,
        getTasks: 1,
      }),
      onUploadEvent: listen(channels.upload.eventBroadcast),
    },
    autoUpdate: {
      ...requests(channels.autoUpdate, {
        checkForUpdates: 0,
        downloadUpdate: 0,
        quitAndInstall: 0,
        getCurrentVersion: 0,
        getState: 0,
      }),
      onUpdateEvent: listen(channels.autoUpdate.eventBroadcast),
    },
    download: {
      ...requests(channels.download, {
        addTask: 2,
        start: 1,
        pause: 1,
        cancel: 1,
        retry: 1,
        remove: 1,
        getTask: 1,
        getTasks: 1,
      }),
      onDownloadEvent: listen(channels.download.eventBroadcast),
    },
    dragdrop: makeDragDrop(file => transport.pathForFile(file)),
    shell: requests(channels.shell, { openExternal: 1, showItemInFolder: 1, openPath: 1 }),
    notification: {
      ...requests(channels.notification, { show: 1, close: 1 }),
      onNotificationEvent: listen(channels.notification.eventBroadcast),
    },
    tray: {
      ...requests(channels.tray, { setIcon: 1, setTooltip: 1, setMenu: 1, setBadge: 1 }),
      onTrayEvent: listen(channels.tray.eventBroadcast),
    },
    tab: {
      switchTab: send(channels.tab.switch, 1),
      createTab: request(channels.tab.create, 1),
      closeTab: send(channels.tab.close, 1),
      listTabs: request(channels.tab.list, 0),
      refresh: send(channels.tab.refresh, 0),
      onTabActivated: (callback: (tabId: string) => void) =>
        onTabEvent(event => {
          if (event.type === 'activated') callback(event.tabId);
        }),
      onTabAdded: (callback: (tab: TabInfo) => void) =>
        onTabEvent(event => {
          if (event.type === 'added') callback({ tabId: event.tabId, title: event.title, url: event.url });
        }),
      onTabRemoved: (callback: (tabId: string) => void) =>
        onTabEvent(event => {
          if (event.type === 'removed') callback(event.tabId);
        }),
    },
    settings: requests(channels.settings, {
      getAutoStart: 0,
      setAutoStart: 1,
      getDownloadPath: 0,
      setDownloadPath: 1,
      getSkipDownloadSelection: 0,
      setSkipDownloadSelection: 1,
      getProxy: 0,
      setProxy: 1,
      resetCache: 0,
      getDiskSortField: 0,
      setDiskSortField: 1,
      getBigSurRelaunchOptions: 0,
      setBigSurRelaunchOptions: 1,
      deleteBigSurRelaunchOptions: 0,
    }),
    disk: requests(channels.disk, { searchLocal: 1 }),
    player: {
      ...requests(channels.player, { play: 1, prelaunch: 0, close: 0 }),
      onEvent: listen(channels.player.eventBroadcast),
    },
    nativeOpen: {
      ...requests(channels.nativeOpen, {
        open: 1,
        cancel: 1,
        listPendingBackups: 0,
        listRetainedCopies: 0,
        revealRetainedCopy: 1,
        revealTaskCopy: 1,
        canUploadCopy: 1,
        nextTurn: 1,
        noteSent: 2,
        retainPendingCopy: 1,
        resumeSave: 1,
        followItems: 1,
        goOnBeside: 2,
        settleSaves: 1,
        listCopyFolders: 0,
        dropCopies: 1,
        cleanupBackup: 2,
      }),
      onStatus: listen(channels.nativeOpen.status),
      onFileChanged: listen(channels.nativeOpen.fileChanged),
    },
    onDeepLink: listenLate(deepLinkChannel),
    log: {
      forward: send(channels.log.forwardRendererLog, 1),
      ...requests(channels.log, { collect: 1, export: 1 }),
    },
  };
}
