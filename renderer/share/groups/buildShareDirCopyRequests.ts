import type { DiskItem } from '../../../common/diskItem';
import type { ShareDirCopyRequest, ShareDirTarget } from '../records';

type Source = Pick<DiskItem, 'key' | 'name' | 'isDir'> &
  Partial<Pick<DiskItem, 'parentKey' | 'grandParentKey'>>;

/** What copies the items into a group: one request for the files, and then one for the folders. */
export function buildShareDirCopyRequests(
  items: readonly Source[],
  target: ShareDirTarget,
): ShareDirCopyRequest[] {
  const files = items.filter(({ isDir }) => !isDir);
  const dirs = items.filter(({ isDir }) => isDir);
  return [files, dirs]
    .filter(([first]) => first)
    .map(group => ({
      srcPdirKey: placeOf(group[0]!).pdirKey,
      srcPpdirKey: placeOf(group[0]!).ppdirKey,
      fileList:
        group === files
          ? files.map(item => ({ ...placeOf(item), fileId: item.key, filename: item.name }))
          : [],
      dirList:
        group === dirs ? dirs.map(item => ({ ...placeOf(item), dirKey: item.key, dirName: item.name })) : [],
      ...target,
    }));
}

const placeOf = ({ parentKey = '', grandParentKey = '' }: Source) => ({
  ppdirKey: grandParentKey,
  pdirKey: parentKey,
});
