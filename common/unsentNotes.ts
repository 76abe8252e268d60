/** Where a page keeps what was written in notes and the service doesn't have yet. Accounts have a key each, which ends so. */
export const unsentNotesKey = 'note/unsent-v1';
