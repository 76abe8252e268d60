/**
 * Signs that turn the direction of what follows could give a file another ending: with one, "txt.exe" reads as
 * "exe.txt". Names in Arabic or Hebrew need none.
 */
export const withoutTurns = (text: string): string => text.replace(/[\u202A-\u202E\u2066-\u2069]/g, '');
