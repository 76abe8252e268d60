/** What the clipboard holds for a page that pastes. */
export type PasteValue =
  | { type: 'none' }
  /** Cloud items that a page has copied or cut; the context is what that page handed over. */
  | { type: 'placeHolder' | 'cutPlaceHolder'; context: unknown }
  | { type: 'file'; filePaths: string[]; isCut: boolean };
