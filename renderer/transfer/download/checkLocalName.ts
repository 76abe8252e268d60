import { isWindowsStylePath } from '../model/localPaths';

/** A name out of the cloud stays in the folder that it is joined to. */
export function checkLocalName(name: string, folder = ''): void {
  const leaves = name === '.' || name === '..' || name.includes('/');
  if (leaves || (name.includes('\\') && isWindowsStylePath(folder))) throw new Error('下载文件名无效');
}
