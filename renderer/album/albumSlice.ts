import { createSlice, type PayloadAction } from '@reduxjs/toolkit';
import { plain } from '../foundation/store/reducerTools';
import type { AlbumGroup, AlbumPhoto } from './records';

/** Photos as far as they are loaded, the newest first. */
export interface PhotoListState {
  photos: AlbumPhoto[];
  loading: boolean;
  finished: boolean;
  error: string | null;
  /** False until there is an answer or a list of the last time. */
  initialized: boolean;
}

export interface AlbumState {
  groups: AlbumGroup[];
  groupsLoading: boolean;
  groupsError: string | null;
  groupsInitialized: boolean;
  /** The group that is open. */
  activeGroupId: number | null;
  /** What the group holds that was opened last. */
  groupPhotos: PhotoListState;
  allPhotos: PhotoListState;
}

export const noPhotos: PhotoListState = {
  photos: [],
  loading: false,
  finished: false,
  error: null,
  initialized: false,
};

const initialState: AlbumState = {
  groups: [],
  groupsLoading: false,
  groupsError: null,
  groupsInitialized: false,
  activeGroupId: null,
  groupPhotos: noPhotos,
  allPhotos: noPhotos,
};

/** Cover addresses change with every answer of the server; they alone are no reason to draw a group again. */
const comparedFields = ['groupId', 'groupName', 'totalCount', 'picCount', 'videoCount', 'topFlag'] as const;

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
    // A list is set whole: in the draft of its record all its photos would be searched for drafts.
    setGroupPhotos(state, { payload }: PayloadAction<PhotoListState>) {
      state.groupPhotos = payload;
    },
    setAllPhotos(state, { payload }: PayloadAction<PhotoListState>) {
      state.allPhotos = payload;
    },
    reset: () => initialState,
  },
});

export const albumActions = slice.actions;
export const albumReducer = slice.reducer;
