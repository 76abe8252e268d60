import { pendingTokens } from '../../foundation/container/pendingServices';
import type { ServiceToken } from '../../foundation/container/ServiceContainer';
import type { AlbumPhoto } from '../records';

export const albumServiceToken = pendingTokens.AlbumService as unknown as ServiceToken<AlbumService>;

/** What names a photo to the service. */
export type PhotoId = Pick<AlbumPhoto, 'fileId' | 'pdirKey'>;

export interface GroupPhotosPage {
  items: AlbumPhoto[];
  finished: boolean;
  serverVersion: string;
}

/** The photo library of the account. Screens see it in the store's `album` slice. */
export interface AlbumService {
  loadGroups(): Promise<void>;
  refreshGroups(): Promise<void>;
  syncGroups(): Promise<void>;
  createGroup(name: string): Promise<{ groupId: number; groupName: string }>;
  renameGroup(groupId: number, oldName: string, newName: string): Promise<void>;
  deleteGroup(groupId: number, name: string): Promise<void>;
  setGroupCover(groupId: number, photo: PhotoId & Pick<AlbumPhoto, 'thumbUrl'>): Promise<void>;

  enterGroup(groupId: number): Promise<void>;
  exitGroup(): void;
  refreshGroupPhotos(groupId: number): Promise<void>;
  revalidateGroupPhotos(groupId: number): Promise<void>;
  loadMorePhotos(): Promise<void>;
  movePhotosToGroup(srcGroupId: number, dstGroupId: number, photos: PhotoId[]): Promise<void>;
  /** For a choice among the photos of an album; the screens of the library don't change. */
  listGroupPhotosOnce(groupId: number): Promise<AlbumPhoto[]>;
  listGroupPhotosPage(groupId: number, serverVersion: string): Promise<GroupPhotosPage>;

  openAllPhotos(): Promise<void>;
  listAllPhotos(): Promise<void>;
  refreshAllPhotos(): Promise<void>;
  revalidateAllPhotos(): Promise<void>;
  loadMoreAllPhotos(): Promise<void>;

  /** Photos that are gone from the drive leave all lists. */
  removePhotosLocal(fileIds: string[]): void;
  /** A file that was renamed anywhere in the client has its new name in all lists. */
  renamePhotoLocal(fileId: string, filename: string): void;
  handleUploadCompleted(): Promise<void>;
  /** The last photo on the screen. Reloads that nobody asked for reach down to it, so that nothing moves there. */
  noteLastShownPhoto(list: 'all' | 'group', photo: AlbumPhoto | undefined): void;
}
