/** Somebody wants what a file of their machine holds in the cloud: they have dropped it there, or edit it as a document. */
export interface Wish {
  person: string;
  /** When it was dropped or opened. */
  from: number;
  /** The file's, after that of a folder that was dropped with it. */
  names: string[];
  /** The name of the folder with which it was dropped. */
  folder?: string;
  file: string;
  isDocument: boolean;
  /** By their hashes, all texts that it had. The last one shall be there in the end. */
  texts: string[];
  /** Their lengths. */
  sizes: number[];
  /** When the file was last written or dropped. */
  writtenAt: number;
  /** When the person was asked about the file in its place, and chose to replace it. */
  asked: number[];
  /** When a row had said what lies there now, and the person tried it once more. */
  triedAgain: number[];
  /** What the person read in the document, and when. */
  read: { at: number; text: string }[];
  /** Nobody minds if it never comes. */
  isLoose: boolean;
}

/** Somebody deletes for good: what has this name, or all that lies in the bin. */
export interface Removal {
  at: number;
  name?: string;
}
