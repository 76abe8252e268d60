/** The last part of a local path of any system; the whole path when it ends in a separator. */
export const baseNameOfPath = (path: string): string => path.split(/[/\\]/).at(-1) || path;
