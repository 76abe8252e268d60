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
import type { CloudDir, CloudDirAnswer, CloudDirRequest } from '../common/cloudDir';
import type { CredentialRecord } from '../common/credential';
import type { DeepLinkEvent } from '../common/deepLink';
import type {
  DirectoryHead,
  DirectoryPage,
  DirectoryUpdate,
  SnapshotRequest,
} from '../common/directoryCache';
import type { DiskItem } from '../common/diskItem';
import type {
  LocalEntry,
  PickedFiles,
  PickFilesOptions,
  SaveDialogOptions,
  SaveDialogResult,
} from '../common/fileRecords';
import type { FolderExpansion } from '../common/folderExpansion';
import type {
  FileBeside,
  NativeEditChange,
  NativeEditTaskCopy,
  NativeOpenStatus,
  NativeOpenTarget,
  NextTurn,
  PlacedItem,
  RetainedEditCopy,
} from '../common/nativeOpen';
import type {
  ConnectivityProgress,
  ConnectivityReport,
  DownloadTestCase,
  DownloadTestProgress,
  DownloadTestReport,
  NetDiagHistoryEntry,
  NetDiagLogEvent,
  NetDiagPlan,
  NetDiagRun,
  ReportShareRequest,
  ReportShareResult,
  UploadTestCase,
  UploadTestProgress,
  UploadTestReport,
  UploadTestRequest,
} from '../common/netDiag';
import type {
  NetworkEvent,
  NetworkState,
  SiteCookie,
  WebAnswer,
  WebRequest,
  WebText,
} from '../common/networkRecords';
import type { NotificationCard, NotificationEvent, NotificationWindowAction } from '../common/notification';
import type { NotificationRequest } from '../common/notificationRequest';
import type { PasteValue } from '../common/pasteValue';
import type { PlayerAnswer, PlayerEvent, PlayVideoParams } from '../common/playVideo';
import type {
  Language,
  NotificationSettings,
  ProxySettings,
  Theme,
  TransferSettings,
} from '../common/settings';
import type { LegacyStorage, StorageChange, StorageEntry } from '../common/storageRecords';
import type {
  DownloadCancelInput,
  DownloadQueueInput,
  DownloadStartInput,
  ShaStartAnswer,
  ShaStartInput,
  UploadStartInput,
  WithdrawInput,
} from '../common/transferInputs';
import type { TransferPerfReport } from '../common/transferPerf';
import type { TransferTaskSnapshot } from '../common/transferTask';
import type { TransferVipState } from '../common/transferVip';
import type { UpdateCheck, UpdateEvent, UpdateInfo, UpdateState } from '../common/updateRecords';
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
    pickFiles: request<[options?: PickFilesOptions], PickedFiles>(),
    showItemInFolder: request<[path: string], void>(),
    readDir: request<[path: string], LocalEntry[]>(),
    /** Whether each is a folder that is there. */
    areFolders: request<[paths: string[]], boolean[]>(),
    expandFolder: request<[path: string], FolderExpansion>(),
    expandFolders: request<[paths: string[]], FolderExpansion[]>(),
    existsSync: sync<[path: string], boolean>(),
    calcSha1: request<[path: string], string>(),
    getTempDir: sync<[], string>(),
    ensureDir: request<[path: string], void>(),
    writeEmptyFile: request<[path: string, overwrite?: boolean, resumePath?: string], string>(),
    trashFiles: request<[paths: string[]], void>(),
    showSaveDialog: request<[options?: SaveDialogOptions], SaveDialogResult>(),
  },
  /** The system's clipboard and the placeholder-file clipboard. */
  clipboard: {
    readText: request<[], string>(),
    writeText: request<[text: string], void>(),
    readFilePaths: request<[], string[]>(),
    writeFilePaths: request<[paths: string[]], void>(),
    nativeCopy: request<[context: unknown], string>(),
    nativeCut: request<[context: unknown], string>(),
    nativePaste: request<[], PasteValue>(),
    nativeCanPaste: request<[], boolean>(),
    nativeGetPasteValue: request<[], PasteValue>(),
    /** `patienceMs`: for so long a file manager waits for `nativeHandOver`. */
    onPasteReceived: push<[context: unknown, pasteDir: string, patienceMs?: number]>(),
    /**
     * The folder holds all that is pasted, or never will. Answers whether a file manager has got the files: of cut ones,
     * when it has taken them away.
     */
    nativeHandOver: request<[pasteDir: string, isWhole: boolean], boolean>(),
    /** Some of what file managers were given has moved into the safe box. */
    forgetPasted: send(),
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
    /** What was selected in it can no longer be pasted with the middle button. */
    forgetSelection: send(),
    openWebWindow: request<[request: WebWindowRequest], void>(),
  },
  /** Sign-in and the credential. */
  auth: {
    loginComplete: send<[result: SignInResult]>(),
    getCurrentUser: request<[], null>(),
    getCredential: request<[], CredentialRecord | null>(),
    saveCredential: request<[credential: Omit<CredentialRecord, 'savedAt'>], true>(),
    clearCredential: request<[], true>(),
    openYelkLogin: request<[address: string], void>(),
    logout: request<[], void>(),
  },
  /** Connectivity and the host's web requests. */
  network: {
    getNetworkState: request<[], NetworkState>(),
    request: request<[request: WebRequest], WebAnswer>(),
    /** Of a file that the service has prepared to be looked at. */
    readText: request<[address: string], WebText>(),
    /** Counts of use: each is an address whose answer nobody reads. */
    sendBeacons: send<[addresses: string[]]>(),
    /** To a collector, what the browser doesn't take over from a page that goes. */
    sendReport: send<[report: { address: string; body: string }]>(),
    /** All small pictures of files that are kept on the disk. */
    forgetPictures: send(),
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
    start: request<[input: UploadStartInput], TransferTaskSnapshot>(),
    startAll: request(),
    pause: request<[taskId: string], void>(),
    pauseAll: request(),
    /** True when the file has got into the cloud before. */
    cancel: request<[taskId: string], boolean>(),
    cancelAll: request(),
    retry: request<[id: unknown]>(),
    remove: request<[id: unknown]>(),
    getTask: request<[id: unknown]>(),
    getTasks: request<[filter?: unknown]>(),
    eventBroadcast: silent<[event: unknown]>(),
    shaStart: request<[input: ShaStartInput], ShaStartAnswer>(),
    shaStop: request<[run: { fileId: string; taskId: string }], void>(),
    /** What a file's hashes came with, as it is now. */
    contentMark: request<[filePath: string], string | undefined>(),
    getVideoInfo: request<[input: unknown], Record<string, unknown>>(),
    supportsVideoInfo: request<[], boolean>(),
    /** 0 while there is no engine. */
    getPoolSize: request<[], number>(),
    supportsByteRateLimit: request<[], boolean>(),
  },
  /** The client's own updates. */
  autoUpdate: {
    checkForUpdates: request<[], UpdateInfo | null>(),
    downloadUpdate: request<[], void>(),
    quitAndInstall: request<[], void>(),
    getCurrentVersion: request<[], string>(),
    getState: request<[], UpdateState>(),
    /** The first page has drawn itself: this version stays. */
    confirmStart: send(),
    eventBroadcast: push<[event: UpdateEvent]>(),
  },
  /** Identity values read at page start. */
  version: {
    getDeviceId: sync<[], string>(),
    getAppVersionSync: sync<[], string>(),
  },
  /** The host's download engine. */
  download: {
    addTask: request<[a: unknown, b: unknown]>(),
    start: request<[input: DownloadStartInput], TransferTaskSnapshot>(),
    /** Null when the link died before its turn came. */
    queue: request<[input: DownloadQueueInput], TransferTaskSnapshot | null>(),
    setQueueLimit: request<[limit: number], void>(),
    withdrawQueued: request<[input: WithdrawInput], void>(),
    pause: request<[taskId: string], void>(),
    cancel: request<[task: DownloadCancelInput], void>(),
    /** Of tasks that nobody goes on with, now that the list is stored. What they have half loaded goes, too. */
    forgetTargets: send<[taskIds: string[]]>(),
    retry: request<[id: unknown]>(),
    remove: request<[id: unknown]>(),
    getTask: request<[id: unknown]>(),
    getTasks: request<[filter?: unknown]>(),
    eventBroadcast: silent<[event: unknown]>(),
    /** 0 while there is no engine. */
    getPoolSize: request<[], number>(),
  },
  /** Drag and drop works on the page's own document events and uses no channel. */
  dragdrop: {
    eventBroadcast: silent<[event: unknown]>(),
  },
  /** Opening things outside the client. */
  shell: {
    openExternal: request<[url: string], void>(),
    showItemInFolder: request<[path: string], void>(),
    openPath: request<[path: string], void>(),
  },
  /** Desktop notifications. */
  notification: {
    show: request<[notification: NotificationRequest], string>(),
    close: request<[id: unknown], void>(),
    eventBroadcast: push<[event: NotificationEvent]>(),
    render: push<[card: NotificationCard]>(),
    action: send<[action: NotificationWindowAction]>(),
  },
  tray: {
    isShown: request<[], boolean>(),
    setIcon: request<[icon: unknown]>(),
    setTooltip: request<[tooltip: unknown]>(),
    setMenu: request<[menu: unknown]>(),
    setBadge: request<[text?: string], void>(),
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
    searchLocal: request<[query: { keyword: string; limit?: number }], DiskItem[]>(),
  },
  offline: {
    readTorrentHex: request<[path: string], string>(),
  },
  session: {
    setCookie: request<[cookie: SiteCookie], void>(),
  },
  /** Opening cloud files in local applications. */
  nativeOpen: {
    open: request<[target: NativeOpenTarget], void>(),
    cancel: request<[fileId: string], void>(),
    /** With `keep` the snapshot stays on the disk. */
    cleanupBackup: request<[backupPath: string, keep?: boolean], void>(),
    listPendingBackups: request<[], NativeEditChange[]>(),
    listRetainedCopies: request<[], RetainedEditCopy[]>(),
    revealRetainedCopy: request<[id: string], boolean>(),
    revealTaskCopy: request<[copy: NativeEditTaskCopy], boolean>(),
    canUploadCopy: request<[copyId: string], boolean>(),
    /** Nothing when the edit can't go to its cloud file any more. */
    nextTurn: request<[copyId: string], NextTurn | undefined>(),
    /** The cloud file has got the edit, and this version by it. */
    noteSent: request<[copyId: string, fileVersion: number], void>(),
    retainPendingCopy: request<[copyId: string], boolean>(),
    /** A retained save waits for upload again, unless another copy of its document has been opened since. */
    resumeSave: request<[copyId: string], void>(),
    followItems: request<[items: PlacedItem[]], void>(),
    /** The edit goes on in that file, which is there now. */
    goOnBeside: request<[copyId: string, file: FileBeside], void>(),
    /** Ends when `fileChanged` has told of whatever was saved up to now, in these files or in all. */
    settleSaves: request<[fileIds?: string[]], void>(),
    /** The cloud folders of all files that have copies here. */
    listCopyFolders: request<[], string[]>(),
    /** Of files and folders that lie in the safe box now, by their keys. */
    dropCopies: request<[keys: string[]], void>(),
    status: push<[status: NativeOpenStatus]>(),
    fileChanged: push<[change: NativeEditChange]>(),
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
      getItems: sync<[dirKey: string], DiskItem[]>(),
      getItemsHead: sync<[dirKey: string, wantThumbs?: boolean], DirectoryHead | null>(),
      upsertItems: sync<[dirKey: string, items: DiskItem[]], void>(),
      deleteItems: sync<[dirKey: string, keys: string[]], void>(),
      clearDir: sync<[dirKey: string], void>(),
      upsertItemsAsync: request<[args: [dirKey: string, items: DiskItem[]]], void>(),
      deleteItemsAsync: request<[args: [dirKey: string, keys: string[]]], void>(),
      clearDirAsync: request<[args: [dirKey: string]], void>(),
      getItemsPageAsync: request<
        [args: [dirKey: string, cursor: number, count: number, revision?: number, wantThumbs?: boolean]],
        DirectoryPage | null
      >(),
      getSubDirsAsync: request<[dirKey: string], DiskItem[]>(),
      /** Nothing where the page has no cache. */
      getRevisionAsync: request<[dirKey: string], number | undefined>(),
      /** The token of what was begun, whether a part was taken, the revision published; false: begin anew. */
      replaceItemsAsync: request<[request: SnapshotRequest], string | number | boolean | undefined>(),
      /** The folder's new revision; false: read it anew; nothing where the page has no cache. */
      applyUpdateAsync: request<
        [args: [dirKey: string, revision: number, update: DirectoryUpdate]],
        number | false | undefined
      >(),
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
      getSnapshot: sync<[uid: string, scope: string]>(),
      saveSnapshotAsync: request<[args: [uid: string, scope: string, payload: object]], void>(),
      /** Without a scope, all of the account. */
      deleteSnapshotAsync: request<[args: [uid: string, scope?: string]], void>(),
    },
    meta: {
      get: request<[args: unknown]>(),
      set: request<[args: unknown]>(),
      delete: request<[args: unknown]>(),
    },
  },
  /** The external video player. */
  player: {
    play: request<[params: PlayVideoParams], PlayerAnswer>(),
    prelaunch: request<[], PlayerAnswer>(),
    close: request<[], PlayerAnswer>(),
    eventBroadcast: push<[event: PlayerEvent]>(),
  },
  /** The host's settings file and the settings window. */
  settings: {
    getAutoStart: request<[], { enabled: boolean }>(),
    setAutoStart: request<[value: { enable: boolean }], void>(),
    getTheme: request<[], Theme>(),
    setTheme: request<[theme: string], void>(),
    getNotification: request<[], NotificationSettings>(),
    setNotification: request<[notification: NotificationSettings], void>(),
    getDownloadPath: request<[], string>(),
    setDownloadPath: request<[path: string], void>(),
    getSkipDownloadSelection: request<[], boolean>(),
    setSkipDownloadSelection: request<[skip: boolean], void>(),
    getProxy: request<[], ProxySettings>(),
    setProxy: request<[proxy?: ProxySettings], void>(),
    getTransfer: request<[], TransferSettings>(),
    setTransfer: request<[transfer: TransferSettings], void>(),
    resetCache: request<[], void>(),
    openSettings: request<[request?: OpenSettingsRequest], void>(),
    getDiskSortField: request<[], number>(),
    setDiskSortField: request<[field: number], void>(),
    getBigSurRelaunchOptions: request<[], string>(),
    setBigSurRelaunchOptions: request<[text: string], void>(),
    deleteBigSurRelaunchOptions: request<[], void>(),
    /** Null when none was chosen. */
    pickCloudDir: request<[], CloudDir | null>(),
    themeChanged: push<[theme: string]>(),
    getLanguage: request<[], Language>(),
    getLanguageSync: sync<[], Language>(),
    setLanguage: request<[language: string], void>(),
    languageChanged: push<[language: Language]>(),
    navigate: push<[section: string]>(),
    transferChanged: push<[settings: TransferSettings]>(),
  },
  app: {
    checkUpdate: request<[], UpdateCheck>(),
    getAutoUpdate: request<[], { enabled: boolean }>(),
    setAutoUpdate: request<[value: { enable: boolean }], void>(),
    quit: request<[], void>(),
  },
  privacy: {
    setIndependentPassword: request<
      [request: { pwdMd5: string }],
      { pwdToken: string } | { error: string }
    >(),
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
    setVipState: request<[state: TransferVipState], void>(),
    perf: send<[reports: TransferPerfReport | TransferPerfReport[]]>(),
  },
  /** The pages' key/value store. */
  storage: {
    get: sync<[key: string], string | null>(),
    /** All entries but transfer lists at once, with null for a long value. */
    entries: sync<[], [key: string, value: string | null][] | null>(),
    set: send<[entry: StorageEntry]>(),
    remove: send<[key: string]>(),
    /** Whether all entries whose keys begin so are on the disk. */
    isKept: sync<[beginning: string], boolean>(),
    legacyStatus: sync<[origin: string], boolean>(),
    importLegacy: sync<[legacy: LegacyStorage], number>(),
    changed: push<[change: StorageChange]>(),
  },
  transferRecovery: {
    /** Asks for the revision of the quit, or hands over the lists that carry it. */
    flush: sync<[writes?: [key: string, value: string | null][]], string | boolean>(),
    claim: sync<[revision: string], boolean>(),
  },
  cloudDirPicker: {
    open: push<[request: CloudDirRequest]>(),
    result: send<[answer: CloudDirAnswer]>(),
  },
  /** Network diagnostics. */
  netdiag: {
    open: request<[], void>(),
    plan: request<[], NetDiagPlan>(),
    runConnectivity: request<[], ConnectivityReport>(),
    uploadPlan: request<[], UploadTestCase[]>(),
    runUpload: request<[options: UploadTestRequest], UploadTestReport>(),
    cancelUpload: request<[], void>(),
    shareReport: request<[reports: ReportShareRequest], ReportShareResult>(),
    downloadPlan: request<[], DownloadTestCase[]>(),
    runDownload: request<[], DownloadTestReport>(),
    cancelDownload: request<[], void>(),
    running: request<[], NetDiagRun | undefined>(),
    history: request<[], NetDiagHistoryEntry[]>(),
    connectivityProgress: push<[progress: ConnectivityProgress]>(),
    uploadProgress: push<[progress: UploadTestProgress]>(),
    downloadProgress: push<[progress: DownloadTestProgress]>(),
    logEvent: push<[event: NetDiagLogEvent]>(),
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
export const deepLinkChannel = 'deepLink' as Channel<'push', [link: DeepLinkEvent]>;
