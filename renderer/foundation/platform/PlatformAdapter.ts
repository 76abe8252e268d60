import type { Channel } from '../../../bridge/channel';
import type { DragDropEvent, DroppedFile } from '../../../bridge/page/dragDrop';
import type { VdBridge } from '../../../bridge/page/vdBridge';

/** The build and the service that a page belongs to. */
export interface AppEnvironment {
  mode: string;
  platform: 'desktop';
  version: string;
  apiBaseUrl: string;
}

export type RuntimeKind = 'desktop' | 'web';

export interface PlatformStorage {
  getString(key: string): string | undefined;
  setString(key: string, value: string): void;
  removeKey(key: string): void;
  /** Whether all entries whose keys begin so would outlive the client. Missing where nobody can tell. */
  isKept?(beginning: string): boolean;
}

export interface CookieStore {
  set(name: string, value: string, options?: object): void;
  delete(name: string, options?: object): void;
}

/** Follows an event that the host sends alone or in batches. Each method answers its stop. */
export interface ProgressBus {
  subscribe<T>(channel: Channel<'push', [T]>, listener: (event: T) => void): () => void;
  subscribeBatch<T>(channel: Channel<'push', [T]>, listener: (events: T[]) => void): () => void;
}

/** Local files dragged into the page. Each method answers its stop. */
export interface DragDrop {
  onDragEnter(listener: (files: DroppedFile[]) => void): () => void;
  onDragOver(listener: (position: { x: number; y: number }) => void): () => void;
  onDragLeave(listener: () => void): () => void;
  onDrop(listener: (files: DroppedFile[]) => void): () => void;
  onDragDropEvent(listener: (event: DragDropEvent) => void): () => void;
}

/**
 * What page code knows of the world around its page. Code outside the start-up of a page reaches the host through here
 * only.
 */
export interface PlatformAdapter {
  runtime: { kind: RuntimeKind; is(kind: RuntimeKind): boolean };
  env: { get(): AppEnvironment; read(name: string): string | undefined };
  app: { getVersion(): string; getAppId(): string };
  os: { platform: 'mac' | 'win' | 'linux'; arch: 'arm64' | 'x64' };
  auth: VdBridge['auth'];
  fs: VdBridge['fs'];
  ipc: VdBridge['ipc'];
  clipboard: VdBridge['clipboard'];
  window: VdBridge['window'];
  storage: PlatformStorage;
  cookie: CookieStore;
  progressBus: ProgressBus;
  autoUpdate: VdBridge['autoUpdate'];
  download: VdBridge['download'];
  dragdrop: DragDrop;
  network: VdBridge['network'];
  notification: VdBridge['notification'];
  shell: VdBridge['shell'];
  tray: VdBridge['tray'];
  upload: VdBridge['upload'];
  player: { available: boolean } & VdBridge['player'];
  nativeOpen: VdBridge['nativeOpen'];
}
