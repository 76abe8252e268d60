import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { patch, plain, withNew, without } from '../foundation/store/reducerTools';
import { type AlbumGroup, type AlbumPhoto, photoKey } from './records';

interface GroupPage {
  items: AlbumPhoto[];
  finishFlag: boolean;
  serverVersion: string;
}

interface AllPhotosPage {
  items: AlbumPhoto[];
  hasMore: boolean;
  nextOffset: number;
}

export interface AlbumState {
  groups: AlbumGroup[];
  groupsLoading: boolean;
  groupsError: string | null;
  groupsInitialized: boolean;
  /** The group that is open. */
  activeGroupId: number | null;
  /** The loaded photos of the group `photosGroupId`. */
  photos: AlbumPhoto[];
  photosLoading: boolean;
  photosError: string | null;
  photosFinished: boolean;
  photosServerVersion: string;
  photosGroupId: number | null;
  /** Changes with every change of the list but photos that are added at its end. */
  photosEdition: number;
  allPhotos: AlbumPhoto[];
  allPhotosEdition: number;
  allPhotosOffset: number;
  allPhotosLoading: boolean;
  allPhotosError: string | null;
  allPhotosFinished: boolean;
  allPhotosInitialized: boolean;
}

const noPhotos = {
  photos: [] as AlbumPhoto[],
  photosFinished: false,
  photosServerVersion: '',
  photosError: null,
  photosGroupId: null,
};

const noAllPhotos = {
  allPhotos: [] as AlbumPhoto[],
  allPhotosOffset: 0,
  allPhotosFinished: false,
  allPhotosError: null,
};

const initialState: AlbumState = {
  groups: [],
  groupsLoading: false,
  groupsError: null,
  groupsInitialized: false,
  activeGroupId: null,
  ...noPhotos,
  photosLoading: false,
  photosEdition: 0,
  ...noAllPhotos,
  allPhotosEdition: 0,
  allPhotosLoading: false,
  allPhotosInitialized: false,
};

/** Cover addresses change with every answer of the server; they alone are no reason to draw a group again. */
const comparedFields = ['groupId', 'groupName', 'totalCount', 'picCount', 'videoCount', 'topFlag'] as const;

const groupOf = (state: AlbumState, groupId: number) => state.groups.find(group => group.groupId === groupId);

declare module '../foundation/store/appState' {
  interface AppState {
    album: AlbumState;
  }
}

const slice = createSlice({
  name: 'album',
  initialState,
  reducers: {
    setGroups(state, { payload }: PayloadAction<AlbumGroup[]>) {
      state.groups = payload;
      state.groupsInitialized = true;
      state.groupsError = null;
    },
    setGroupsLoading(state, { payload }: PayloadAction<boolean>) {
      state.groupsLoading = payload;
    },
    setGroupsError(state, { payload }: PayloadAction<string | null>) {
      state.groupsError = payload;
    },
    /** Takes a fresh list and keeps every record that it only repeats. */
    patchGroups(state, { payload }: PayloadAction<AlbumGroup[]>) {
      const held = plain(state.groups);
      const byId = new Map(held.map(group => [group.groupId, group]));
      const groups = payload.map(fresh => {
        const old = byId.get(fresh.groupId);
        return old && comparedFields.every(field => old[field] === fresh[field]) ? old : fresh;
      });
      if (groups.length !== held.length || groups.some((group, at) => group !== held[at])) {
        state.groups = groups;
      }
      state.groupsInitialized = true;
      state.groupsError = null;
    },
    setActiveGroup(state, { payload }: PayloadAction<number | null>) {
      state.activeGroupId = payload;
    },
    appendPhotos(state, { payload }: PayloadAction<GroupPage>) {
      state.photos = [...plain(state.photos), ...payload.items];
      state.photosFinished = payload.finishFlag;
      state.photosServerVersion = payload.serverVersion;
      state.photosGroupId = state.activeGroupId;
    },
    setPhotosLoading(state, { payload }: PayloadAction<boolean>) {
      state.photosLoading = payload;
    },
    setPhotosError(state, { payload }: PayloadAction<string | null>) {
      state.photosError = payload;
    },
    resetPhotos(state) {
      patch(state, noPhotos);
      state.photosEdition += 1;
    },
    replacePhotos(state, { payload }: PayloadAction<GroupPage>) {
      state.photos = payload.items;
      state.photosFinished = payload.finishFlag;
      state.photosServerVersion = payload.serverVersion;
      state.photosError = null;
      state.photosGroupId = state.activeGroupId;
      state.photosEdition += 1;
    },
    hydratePhotos(state, { payload }: PayloadAction<GroupPage & { groupId: number }>) {
      state.photos = payload.items;
      state.photosFinished = payload.finishFlag;
      state.photosServerVersion = payload.serverVersion;
      state.photosError = null;
      state.photosLoading = false;
      state.photosGroupId = payload.groupId;
      state.photosEdition += 1;
    },
    setPhotosCursor(state, { payload }: PayloadAction<{ serverVersion: string; finishFlag: boolean }>) {
      state.photosServerVersion = payload.serverVersion;
      state.photosFinished = payload.finishFlag;
    },
    hydrateAllPhotos(
      state,
      { payload }: PayloadAction<{ items: AlbumPhoto[]; finished: boolean; offset: number }>,
    ) {
      state.allPhotos = payload.items;
      state.allPhotosOffset = payload.offset;
      state.allPhotosFinished = payload.finished;
      state.allPhotosInitialized = true;
      state.allPhotosLoading = false;
      state.allPhotosError = null;
      state.allPhotosEdition += 1;
    },
    appendAllPhotos(state, { payload }: PayloadAction<AllPhotosPage>) {
      state.allPhotos = withNew(state.allPhotos, payload.items, photoKey);
      state.allPhotosOffset = payload.nextOffset;
      state.allPhotosFinished = !payload.hasMore;
      state.allPhotosInitialized = true;
    },
    setAllPhotosLoading(state, { payload }: PayloadAction<boolean>) {
      state.allPhotosLoading = payload;
    },
    setAllPhotosError(state, { payload }: PayloadAction<string | null>) {
      state.allPhotosError = payload;
    },
    resetAllPhotos(state) {
      patch(state, noAllPhotos);
      state.allPhotosEdition += 1;
    },
    replaceAllPhotos(state, { payload }: PayloadAction<AllPhotosPage>) {
      state.allPhotos = payload.items;
      state.allPhotosOffset = payload.nextOffset;
      state.allPhotosFinished = !payload.hasMore;
      state.allPhotosInitialized = true;
      state.allPhotosError = null;
      state.allPhotosEdition += 1;
    },
    updateGroupName(state, { payload }: PayloadAction<{ groupId: number; newName: string }>) {
      const group = groupOf(state, payload.groupId);
      if (group) group.groupName = payload.newName;
    },
    removeGroup(state, { payload }: PayloadAction<number>) {
      state.groups = without(state.groups, [payload], group => group.groupId);
    },
    updateGroupCover(state, { payload }: PayloadAction<{ groupId: number; coverUrl: string }>) {
      const group = groupOf(state, payload.groupId);
      if (group) group.coverUrl = payload.coverUrl;
    },
    removePhotos(state, { payload }: PayloadAction<string[]>) {
      state.photos = without(state.photos, payload, photo => photo.fileId);
      state.photosEdition += 1;
    },
    removeAllPhotos(state, { payload }: PayloadAction<string[]>) {
      state.allPhotos = without(state.allPhotos, payload, photo => photo.fileId);
      state.allPhotosEdition += 1;
    },
    reset: ({ photosEdition, allPhotosEdition }) => ({
      ...initialState,
      photosEdition: photosEdition + 1,
      allPhotosEdition: allPhotosEdition + 1,
    }),
  },
});

export const albumActions = slice.actions;
export const albumReducer = slice.reducer;
