import type {
  LogCollection,
  LogDays,
  LogExport,
  OpenSettingsRequest,
  PowerEvent,
  RendererLogLine,
  SignInResult,
  TabEvent,
  TabInfo,
  TabRequest,
  WebWindowRequest,
  WindowEvent,
} from '../common/bridgeRecords';
import type { NetworkEvent, NetworkState, WebAnswer, WebRequest } from '../common/networkRecords';
import type { LegacyStorage, StorageChange, StorageEntry } from '../common/storageRecords';
import type { TransferTaskSnapshot } from '../common/transferTask';
import {
  type Channel,
  type ChannelKind,
  dormant,
  nameChannels,
  push,
  request,
  send,
  sendAndPush,
  silent,
  sync,
} from './channel';

/**
 * Every crossing between a page and the host, written once. An operation's identifier is its key path
 * ("fs.pickFiles"). Records that are still `unknown` are typed by whoever serves the operation.
 *
 * The generic request and send of the bridge carry exactly one argument; the cache operations that end in
 * `Async` take their arguments as one list.
 */
export const channels = {
  /** Local files and dialogs. */
  fs: {
    pickFiles: request<[options?: unknown]>(),
    showItemInFolder: request<[path: string]>(),
    readDir: request<[path: string]>(),
    expandFolder: request<[request: unknown]>(),
    expandFolders: request<[request: unknown]>(),
    existsSync: sync<[path: string]>(),
    calcSha1: request<[path: string]>(),
    getTempDir: sync(),
    ensureDir: request<[path: string]>(),
    writeEmptyFile: request<[path: string, overwrite?: boolean, resumePath?: string]>(),
    trashFiles: request<[paths: unknown]>(),
    showSaveDialog: request<[options?: unknown]>(),
  },
  /** The system's clipboard and the placeholder-file clipboard. */
  clipboard: {
    readText: request(),
    writeText: request<[text: string]>(),
    readFilePaths: request(),
    writeFilePaths: request<[paths: string[]]>(),
    nativeCopy: request<[context: unknown]>(),
    nativeCut: request<[context: unknown]>(),
    nativePaste: request(),
    nativeCanPaste: request(),
    nativeGetPasteValue: request(),
    onPasteReceived: push<[context: unknown, pasteDir: unknown]>(),
    onClipboardChanged: push(),
  },
  /** The window that shows the calling page. */
  window: {
    minimize: request<[], void>(),
    maximize: request<[], void>(),
    unmaximize: request<[], void>(),
    close: request<[], void>(),
    isMaximized: request<[], boolean>(),
    eventBroadcast: push<[event: WindowEvent]>(),
    startDragging: send<[x: number, y: number]>(),
    stopDragging: send(),
    openWebWindow: request<[request: WebWindowRequest], void>(),
  },
  /** Sign-in and the credential. */
  auth: {
    loginComplete: send<[result: SignInResult]>(),
    getCurrentUser: request(),
    getCredential: request(),
    saveCredential: request<[credential: unknown]>(),
    clearCredential: request(),
    openYelkLogin: request(),
    logout: request(),
  },
  /** Connectivity and the host's web requests. */
  network: {
    getNetworkState: request<[], NetworkState>(),
    request: request<[request: WebRequest], WebAnswer>(),
    download: request<[a: unknown, b: unknown]>(),
    cancelDownload: request<[id: unknown]>(),
    pauseDownload: request<[id: unknown]>(),
    resumeDownload: request<[id: unknown]>(),
    getProxyConfig: request(),
    setProxyConfig: request<[config: unknown]>(),
    eventBroadcast: push<[event: NetworkEvent]>(),
  },
  /** The host's upload engine. */
  upload: {
    addTasks: request<[a: unknown, b: unknown]>(),
    start: request<[input: unknown]>(),
    startAll: request(),
    pause: request<[id: unknown]>(),
    pauseAll: request(),
    cancel: request<[id: unknown]>(),
    cancelAll: request(),
    retry: request<[id: unknown]>(),
    remove: request<[id: unknown]>(),
    getTask: request<[id: unknown]>(),
    getTasks: request<[filter?: unknown]>(),
    eventBroadcast: silent<[event: unknown]>(),
    shaStart: request<[input: unknown]>(),
    shaStop: request<[input: unknown]>(),
    getVideoInfo: request<[input: unknown]>(),
    supportsVideoInfo: request(),
    getPoolSize: request(),
    supportsByteRateLimit: request(),
  },
  /** The client's own updates. */
  autoUpdate: {
    checkForUpdates: request(),
    downloadUpdate: request(),
    quitAndInstall: request(),
    getCurrentVersion: request(),
    getState: request(),
    eventBroadcast: push<[event: unknown]>(),
  },
  /** Identity values read at page start. */
  version: {
    getDeviceId: sync<[], string>(),
    getAppVersionSync: sync<[], string>(),
  },
  /** The host's download engine. */
  download: {
    addTask: request<[a: unknown, b: unknown]>(),
    start: request<[input: unknown]>(),
    queue: request<[input: unknown]>(),
    setQueueLimit: request<[limit: unknown]>(),
    withdrawQueued: request<[input: unknown]>(),
    pause: request<[id: unknown]>(),
    cancel: request<[id: unknown]>(),
    retry: request<[id: unknown]>(),
    remove: request<[id: unknown]>(),
    getTask: request<[id: unknown]>(),
    getTasks: request<[filter?: unknown]>(),
    eventBroadcast: silent<[event: unknown]>(),
    getPoolSize: request(),
  },
  /** Drag and drop works on the page's own document events and uses no channel. */
  dragdrop: {
    eventBroadcast: silent<[event: unknown]>(),
  },
  /** Opening things outside the client. */
  shell: {
    openExternal: request<[url: string], void>(),
    showItemInFolder: request<[path: string]>(),
    openPath: request<[path: string]>(),
  },
  /** Desktop notifications. */
  notification: {
    show: request<[notification: unknown]>(),
    close: request<[id: unknown]>(),
    eventBroadcast: push<[event: unknown]>(),
    render: push<[card: unknown]>(),
    action: send<[action: unknown]>(),
  },
  tray: {
    setIcon: request<[icon: unknown]>(),
    setTooltip: request<[tooltip: unknown]>(),
    setMenu: request<[menu: unknown]>(),
    setBadge: request<[text: string]>(),
    eventBroadcast: silent<[event: unknown]>(),
  },
  disk: {
    list: dormant(),
    subDirs: dormant(),
    breadcrumb: dormant(),
    createDir: dormant(),
    rename: dormant(),
    move: dormant(),
    copy: dormant(),
    remove: dormant(),
    saveSort: dormant(),
    refresh: dormant(),
    searchLocal: request<[query: unknown]>(),
  },
  offline: {
    readTorrentHex: request<[path: unknown]>(),
  },
  session: {
    setCookie: request<[cookie: unknown]>(),
  },
  /** Opening cloud files in local applications. */
  nativeOpen: {
    open: request<[target: unknown]>(),
    cancel: request<[fileId: unknown]>(),
    cleanupBackup: request<unknown[]>(),
    listPendingBackups: request(),
    listRetainedCopies: request(),
    revealRetainedCopy: request<[id: unknown]>(),
    revealTaskCopy: request<[request: unknown]>(),
    canUploadCopy: request<[path: unknown]>(),
    retainPendingCopy: request<[path: unknown]>(),
    status: push<[status: unknown]>(),
    fileChanged: push<[backup: unknown]>(),
  },
  /** The tabs of the main window. */
  tab: {
    switch: send<[tabId: string]>(),
    create: request<[tab: TabRequest], { success: true }>(),
    /** From any page to the host, and from there to the active tab. */
    navigate: sendAndPush<[route: string]>(),
    close: send<[tabId: string]>(),
    list: request<[], TabInfo[]>(),
    eventBroadcast: push<[event: TabEvent]>(),
    setBarVisible: send<[visible: boolean]>(),
    /** From any page to the host, and from there to the active tab. */
    refresh: sendAndPush(),
  },
  /** The host's directory cache. */
  cache: {
    disk: {
      getItems: sync<[dirKey: string]>(),
      getItemsHead: sync<[dirKey: string]>(),
      upsertItems: sync<[dirKey: string, items: unknown]>(),
      deleteItems: sync<[dirKey: string, keys: unknown]>(),
      clearDir: sync<[dirKey: string]>(),
      upsertItemsAsync: request<[args: unknown]>(),
      deleteItemsAsync: request<[args: unknown]>(),
      clearDirAsync: request<[args: unknown]>(),
      getItemsPageAsync: request<[args: unknown]>(),
      getSubDirsAsync: request<[args: unknown]>(),
      getRevisionAsync: request<[args: unknown]>(),
      replaceItemsAsync: request<[args: unknown]>(),
      applyUpdateAsync: request<[args: unknown]>(),
    },
    library: {
      getItems: request<[args: unknown]>(),
      upsertItems: request<[args: unknown]>(),
      clearView: request<[args: unknown]>(),
    },
    feed: {
      getDays: request<[args: unknown]>(),
      saveDays: request<[args: unknown]>(),
      clear: request<[args: unknown]>(),
    },
    recycle: {
      getItems: request<[args: unknown]>(),
      upsertItems: request<[args: unknown]>(),
      deleteItems: request<[args: unknown]>(),
      clear: request<[args: unknown]>(),
    },
    share: {
      getItems: request<[args: unknown]>(),
      upsertItems: request<[args: unknown]>(),
      deleteItems: request<[args: unknown]>(),
      clear: request<[args: unknown]>(),
    },
    shareDir: {
      getItems: request<[args: unknown]>(),
      upsertItems: request<[args: unknown]>(),
      clear: request<[args: unknown]>(),
    },
    album: {
      getSnapshot: sync<[key: unknown]>(),
      saveSnapshotAsync: request<[args: unknown]>(),
      deleteSnapshotAsync: request<[args: unknown]>(),
    },
    meta: {
      get: request<[args: unknown]>(),
      set: request<[args: unknown]>(),
      delete: request<[args: unknown]>(),
    },
  },
  /** The external video player. */
  player: {
    play: request<[params: unknown]>(),
    prelaunch: request(),
    close: request(),
    eventBroadcast: push<[event: unknown]>(),
  },
  /** The host's settings file and the settings window. */
  settings: {
    getAutoStart: request(),
    setAutoStart: request<[value: unknown]>(),
    getTheme: request(),
    setTheme: request<[theme: unknown]>(),
    getNotification: request(),
    setNotification: request<[notification: unknown]>(),
    getDownloadPath: request(),
    setDownloadPath: request<[path: unknown]>(),
    getSkipDownloadSelection: request(),
    setSkipDownloadSelection: request<[skip: unknown]>(),
    getProxy: request(),
    setProxy: request<[proxy: unknown]>(),
    getTransfer: request(),
    setTransfer: request<[transfer: unknown]>(),
    resetCache: request(),
    openSettings: request<[request?: OpenSettingsRequest], void>(),
    getDiskSortField: request(),
    setDiskSortField: request<[field: unknown]>(),
    getBigSurRelaunchOptions: request(),
    setBigSurRelaunchOptions: request<[text: unknown]>(),
    deleteBigSurRelaunchOptions: request(),
    pickCloudDir: request<[request?: unknown]>(),
    themeChanged: push<[theme: string]>(),
    getLanguage: request<[], string>(),
    getLanguageSync: sync<[], string>(),
    setLanguage: request<[language: string]>(),
    languageChanged: push<[language: string]>(),
    navigate: push<[section: string]>(),
    transferChanged: push<[settings: unknown]>(),
  },
  app: {
    checkUpdate: request(),
    getAutoUpdate: request(),
    setAutoUpdate: request<[value: unknown]>(),
  },
  privacy: {
    setIndependentPassword: request<[request: unknown]>(),
  },
  log: {
    forwardRendererLog: send<[line: RendererLogLine]>(),
    collect: request<[days: LogDays], LogCollection>(),
    export: request<[days: LogDays], LogExport>(),
  },
  transfer: {
    /** The page's progress bus listens to this name and to the same name with "Batch" behind it. */
    progress: silent<[task: TransferTaskSnapshot]>(),
    progressBatch: push<[tasks: TransferTaskSnapshot[]]>(),
    setVipState: request<[state: unknown]>(),
    perf: send<[sample: unknown]>(),
  },
  /** The pages' key/value store. */
  storage: {
    get: sync<[key: string], string | null>(),
    set: send<[entry: StorageEntry]>(),
    remove: send<[key: string]>(),
    legacyStatus: sync<[origin: string], boolean>(),
    importLegacy: sync<[legacy: LegacyStorage], number>(),
    changed: push<[change: StorageChange]>(),
  },
  transferRecovery: {
    flush: sync<[checkpoint: unknown]>(),
    claim: sync<[request: unknown]>(),
  },
  cloudDirPicker: {
    open: push<[request: unknown]>(),
    result: send<[result: unknown]>(),
  },
  /** Network diagnostics. */
  netdiag: {
    open: request<[request?: unknown]>(),
    plan: request<[request?: unknown]>(),
    runConnectivity: request<[request?: unknown]>(),
    uploadPlan: request<[request?: unknown]>(),
    runUpload: request<[request?: unknown]>(),
    cancelUpload: request<[request?: unknown]>(),
    shareReport: request<[request?: unknown]>(),
    downloadPlan: request<[request?: unknown]>(),
    runDownload: request<[request?: unknown]>(),
    history: request<[request?: unknown]>(),
    connectivityProgress: push<[progress: unknown]>(),
    uploadProgress: push<[progress: unknown]>(),
    downloadProgress: push<[progress: unknown]>(),
    logEvent: push<[event: unknown]>(),
  },
  diag: {
    mirrorP0: send<[events: unknown]>(),
    getPreviousCleanExit: request(),
    powerEvent: push<[event: PowerEvent]>(),
  },
};

/** The kinds of each operation, by its key path. What is not in here does not exist. */
export const channelKinds: ReadonlyMap<string, readonly ChannelKind[]> = nameChannels(channels);

/** Deep links travel outside the table: only `vdBridge.onDeepLink` can listen to them. */
export const deepLinkChannel = 'deepLink' as Channel<'push', [link: unknown]>;
