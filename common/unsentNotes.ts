/** Where a page keeps what was written in notes and the service doesn't have yet. */
export const unsentNotesKey = 'note/unsent-v1';
/** The pictures in those texts have numbers. */
export const unsentPictureKey = (number: number) => `${unsentNotesKey}/picture/${number}`;
/** Every number that a picture has is smaller. */
export const unsentPictureLimitKey = `${unsentNotesKey}/picture-limit`;

/** Each account has such entries. */
export const isOfUnsentNotes = (scopedKey: string) => scopedKey.includes(`/${unsentNotesKey}`);
