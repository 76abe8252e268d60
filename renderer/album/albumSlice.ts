import { createSlice, original, type PayloadAction } from '@reduxjs/toolkit';
import { plain } from '../foundation/store/reducerTools';
import type { AlbumGroup, AlbumPhoto } from './records';

/** Photos as far as they are loaded, the newest first. */
export interface PhotoListState {
  photos: AlbumPhoto[];
  /** While it stays, photos only came to the end of the list. */
  edition: number;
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

const noPhotos: PhotoListState = {
  photos: [],
  edition: 0,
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

type PhotoListChange = Partial<Omit<PhotoListState, 'edition'>>;

/** Changed outside the draft, which would look through all photos for drafts. */
function changeList(state: AlbumState, name: 'groupPhotos' | 'allPhotos', change: PhotoListChange): void {
  const before = original(state)![name];
  const { photos = before.photos } = change;
  const isContinued = photos === before.photos || before.photos.every((photo, at) => photo === photos[at]);
  state[name] = { ...before, ...change, edition: isContinued ? before.edition : before.edition + 1 };
}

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
    groupPhotosChanged(state, { payload }: PayloadAction<PhotoListChange>) {
      changeList(state, 'groupPhotos', payload);
    },
    allPhotosChanged(state, { payload }: PayloadAction<PhotoListChange>) {
      changeList(state, 'allPhotos', payload);
    },
    reset: ({ groupPhotos, allPhotos }) => ({
      ...initialState,
      groupPhotos: { ...noPhotos, edition: groupPhotos.edition + 1 },
      allPhotos: { ...noPhotos, edition: allPhotos.edition + 1 },
    }),
  },
});

export const albumActions = slice.actions;
export const albumReducer = slice.reducer;
