import { fitFileName } from '../../../common/fileNames';
import { joinLocalPath } from '../model/localPaths';

/** What a file system takes, in bytes. */
const longestName = 255;

/** Where a cloud folder comes down to. Of a name that is cut, the end tells it from others that begin alike. */
export function localFolderPath(parent: string, name: string): string {
  const isWhole = fitFileName(name, longestName) === name;
  return joinLocalPath(parent, isWhole ? name : fitFileName(name, longestName, `(${markOf(name)})`));
}

/** The same at each download, so that a folder finds itself again. */
function markOf(name: string): string {
  let mark = 0;
  for (const character of name) mark = (Math.imul(mark, 31) + character.codePointAt(0)!) >>> 0;
  return mark.toString(36);
}
