import { useFileFeatures } from '../../drive/fileFeatures';
import { useSortPreference, useViewModePreference } from '../../fileList/preferences';
import { useDropFiles } from '../../fileList/useDropFiles';
import { translate } from '../../foundation/i18n/i18n';
import { sortFields } from '../sortFields';
import { ArchivePage } from './ArchivePage';
import type { ArchiveWalk } from './useArchiveWalk';

/** An archive of the drive. */
export function DriveArchivePage({ walk }: { walk: ArchiveWalk }) {
  const { path, leave } = walk;
  const [viewMode, setViewMode] = useViewModePreference();
  const [sort, setSort] = useSortPreference('pref:files-all:sort', sortFields);
  // What is pasted or dropped goes into the folder that holds the archive.
  const { paste, takeDropped, dialogs } = useFileFeatures({
    selected: [],
    path,
    announcesTransfers: true,
    refresh: async () => {},
    clearSelection() {},
  });
  const isDropping = useDropFiles(takeDropped);
  const folder = path.map(({ name }, index) => (index ? name : translate('全部'))).join('/');
  return (
    <>
      <ArchivePage
        walk={walk}
        folders={path.map(({ key, name }, index) => ({
          key: `dir:${key}`,
          // The language may have changed since the path was walked.
          label: index ? name : translate('全部'),
          onClick: () => leave(index),
        }))}
        viewMode={viewMode}
        onViewModeChange={setViewMode}
        sort={sort}
        onSortChange={setSort}
        onPaste={paste}
        dropHint={isDropping ? translate('上传到：{{path}}', { path: folder }) : undefined}
      />
      {dialogs}
    </>
  );
}
