import { useMemo, useRef, useState } from 'react';
import type { DiskItem } from '../../common/diskItem';
import { versionOf } from '../drive/services/ArchiveLinks';
import type { ArchiveEntry } from '../drive/services/archiveTree';
import { diskPreviewServiceToken } from '../drive/services/DiskPreviewService';
import { useService } from '../foundation/container/useService';
import { messageOf } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import { type ArchiveCrumb, entriesAt } from './archiveLevels';
import { type DecompressTarget, type DownloadSourceProvider, useDecompression } from './useDecompression';

/** The archive that is open like a folder. */
interface OpenArchive {
  item: DiskItem;
  crumbs: readonly ArchiveCrumb[];
  list: { state: 'loading' } | { state: 'failed'; error: string } | { state: 'shown'; tree: ArchiveEntry[] };
}

const noEntries: ArchiveEntry[] = [];
const noCrumbs: ArchiveCrumb[] = [];
const topOf = ({ name }: DiskItem): ArchiveCrumb[] => [{ name, path: '' }];

/** Lets a page of files show archives like folders, and unpack them. */
export function useArchiveBrowser({
  downloadSourceProvider,
}: {
  downloadSourceProvider?: DownloadSourceProvider;
} = {}) {
  const previewService = useService(diskPreviewServiceToken);
  const decompression = useDecompression(downloadSourceProvider);
  const { vipType, isWithinLimit, showVipGuide } = decompression;
  const [open, setOpen] = useState<OpenArchive>();
  const trees = useRef(new Map<string, ArchiveEntry[]>()).current;
  /** Raised by every opening and leaving, so that what was asked for before changes nothing. */
  const turn = useRef(0);

  const show = async (
    item: DiskItem,
    crumbs: readonly ArchiveCrumb[],
    describe: (error: unknown) => string | undefined,
  ) => {
    const mine = ++turn.current;
    const tree = trees.get(versionOf(item));
    setOpen({ item, crumbs, list: tree ? { state: 'shown', tree } : { state: 'loading' } });
    if (tree) return;
    try {
      const downloadSource = await downloadSourceProvider?.(item);
      if (mine !== turn.current) return;
      const tree = await previewService.fetchCompressFileList(item, { downloadSource });
      if (mine !== turn.current) return;
      trees.set(versionOf(item), tree);
      setOpen(now => now && { ...now, list: { state: 'shown', tree } });
    } catch (failure) {
      if (mine !== turn.current) return;
      const error = describe(failure);
      setOpen(now => now && (error === undefined ? undefined : { ...now, list: { state: 'failed', error } }));
    }
  };
  const textOf = (error: unknown) => messageOf(error) || translate('获取压缩包文件列表失败');

  const { list, crumbs = noCrumbs, item: archiveItem } = open ?? {};
  const tree = list?.state === 'shown' ? list.tree : noEntries;
  const walkTo = (crumbs: readonly ArchiveCrumb[]) => setOpen(now => now && { ...now, crumbs });
  return {
    ...decompression,
    archiveItem,
    isArchiveMode: open !== undefined,
    crumbs,
    entries: useMemo(() => entriesAt(tree, crumbs), [tree, crumbs]),
    loading: list?.state === 'loading',
    error: list?.state === 'failed' ? list.error : undefined,
    /** Answers whether it may be looked into; if not, a membership is offered. */
    openArchive(item: DiskItem): boolean {
      if (!isWithinLimit(item)) return false;
      const isUnderway = list?.state === 'loading' && archiveItem?.key === item.key;
      if (isUnderway) return true;
      void show(item, topOf(item), error => {
        if (vipType > 0) return textOf(error);
        showVipGuide();
      });
      return true;
    },
    /** Lists it anew: others may have replaced the archive. */
    refreshArchive(): void {
      if (!archiveItem) return;
      trees.delete(versionOf(archiveItem));
      previewService.archiveLinks.forget(archiveItem);
      void show(archiveItem, topOf(archiveItem), textOf);
    },
    /** As it was before. */
    restoreSession(item: DiskItem, crumbs: readonly ArchiveCrumb[]): void {
      void show(item, crumbs.length ? crumbs : topOf(item), textOf);
    },
    exitArchive(): void {
      turn.current += 1;
      setOpen(undefined);
    },
    enterDir: ({ name, path, isDir }: ArchiveEntry) => isDir && walkTo([...crumbs, { name, path }]),
    jumpTo: (index: number) => walkTo(crumbs.slice(0, index + 1)),
    /** Asks where to. No paths stand for the whole archive. */
    startDecompress: (paths: readonly string[]) =>
      archiveItem !== undefined && decompression.startDecompress({ archive: archiveItem, paths }),
    decompressTo: async (paths: readonly string[], target: DecompressTarget) =>
      archiveItem !== undefined && decompression.decompressTo({ archive: archiveItem, paths }, target),
  };
}

export type ArchiveBrowser = ReturnType<typeof useArchiveBrowser>;
