/** Paths come from the host's system, whatever the page runs on. */
export const isWindowsStylePath = (path: string): boolean =>
  !path.startsWith('/') && (/^[a-z]:/i.test(path) || path.includes('\\'));

export function joinLocalPath(folder: string, name: string): string {
  if (!folder) return name;
  return isWindowsStylePath(folder)
    ? `${folder.replace(/[/\\]+$/, '')}\\${name}`
    : `${folder.replace(/\/+$/, '')}/${name}`;
}

export function localBaseName(path: string, isWindows = isWindowsStylePath(path)): string {
  return path.slice(
    (isWindows ? Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) : path.lastIndexOf('/')) + 1,
  );
}

/** Without a separator at its end, unless it is a root; empty for a bare name. */
export function localFolderOf(path: string, isWindows = isWindowsStylePath(path)): string {
  const folder = path.slice(0, path.length - localBaseName(path, isWindows).length);
  const isRoot = isWindows ? /^([a-z]:)?[/\\]$/i.test(folder) : folder === '/';
  return isRoot ? folder : folder.replace(isWindows ? /[/\\]+$/ : /\/+$/, '');
}
