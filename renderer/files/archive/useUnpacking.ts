import { pathsToUnpack } from '../../archive/archiveLevels';
import type { ArchiveEntry } from '../../drive/services/archiveTree';
import type { BatchAction } from '../../fileList/controls/BatchActionBar';
import { translate } from '../../foundation/i18n/i18n';
import { showToast } from '../../kit/message/feedbackToast';
import type { ArchiveWalk } from './useArchiveWalk';

/** The ways to unpack what is selected of an archive, or else all of it. */
export function useUnpacking(
  { browser, path, target }: ArchiveWalk,
  selected: readonly ArchiveEntry[],
): BatchAction[] {
  const [folder, above = folder] = path.toReversed();
  const unpack = (start: (paths: string[]) => unknown) => () => {
    const paths = pathsToUnpack(selected);
    if (paths) start(paths);
    else showToast(translate('空目录'));
  };
  const isPart = selected.length > 0;
  return [
    {
      key: 'here',
      label: isPart ? translate('解压到此处') : translate('解压全部到当前目录'),
      icon: 'folder-open',
      onClick: unpack(paths =>
        browser.decompressTo(paths, target ?? { pdirKey: folder!.key, ppdirKey: above!.key }),
      ),
    },
    {
      key: 'to',
      label: isPart ? translate('解压到…') : translate('解压全部到…'),
      icon: 'folder-move',
      onClick: unpack(browser.startDecompress),
    },
  ];
}
