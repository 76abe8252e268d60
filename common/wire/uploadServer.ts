/** What the upload server hears and answers. The key of the grant travels in a header, never in an address. */
export const uploadHeaders = { key: 'x-check-key', channel: 'x-channel' };

export const uploadPaths = {
  open: '/upload/open',
  /** The number of the block follows. */
  slice: '/upload/slice/',
  /** All of a small file in one block, which needs no opening: the grant knows its size and hash. */
  whole: '/upload/whole',
  commit: '/upload/commit',
};

export interface UploadOpening {
  size: number;
  /** The size of a block. */
  slice: number;
  /** The SHA-1 of the file from its beginning to the end of each block. */
  shas: string[];
  /** As the grant has told it. */
  ex: string;
}

export interface UploadAnswer {
  /** 0, or why not. */
  ret: number;
  msg: string;
}

export interface UploadOpened extends UploadAnswer {
  /** Each carries one block at a time. */
  channels: string[];
  /** Blocks that are there from before: the first of a range, and the one after its last. */
  have: [number, number][];
}

export interface UploadCommitted extends UploadAnswer {
  file_id: string;
}
