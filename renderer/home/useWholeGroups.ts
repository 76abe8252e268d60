import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import type { AggregatedPhotos, RecentFeedEntry, RecentFeedItem } from '../feed/records';
import type { FileActions } from '../fileList/fileMenus';
import { messageOf } from '../foundation/errors';
import { translate } from '../foundation/i18n/i18n';
import { showFailure, showWaiting } from '../kit/message/feedbackToast';
import { toRecentDiskItem } from './toRecentDiskItem';

type Selected = ReadonlySet<string>;
type ActionName = keyof FileActions;

/** Actions that need every picture of a group, and not only the first ones that are listed. */
const forAllPictures = [
  'turboDownload',
  'download',
  'share',
  'delete',
  'addToGroup',
  'moveToSafe',
  'details',
] as const;

interface WholeGroupsOptions {
  entries: readonly RecentFeedEntry[];
  /** The same entries by their row ids. */
  selected: Selected;
  loadFeedFiles: (group: AggregatedPhotos) => Promise<RecentFeedItem[]>;
}

/**
 * The files of the selected rows, each once. The list has only the first pictures of a large group, so actions on it
 * wait until the others are known.
 */
export function useWholeGroups({ entries, selected, loadFeedFiles }: WholeGroupsOptions) {
  const [loaded, setLoaded] = useState<{ selected: Selected; files: Map<string, RecentFeedItem[]> }>();
  const [awaited, setAwaited] = useState<ActionName>();
  /** Whoever asks for something else meanwhile wants only that. */
  const underway = useRef<{ selected: Selected; name: ActionName }>(undefined);
  const newest = useRef(selected);
  newest.current = selected;
  const known = loaded?.selected === selected ? loaded.files : undefined;

  const items = useMemo(() => {
    const files = entries.flatMap(entry =>
      entry.kind === 'aggregated-photos' ? (known?.get(entry.feedId) ?? entry.files) : entry,
    );
    const found = files.filter(file => file.kind !== 'note').map(file => [file.entryId, file] as const);
    return [...new Map(found).values()].map(toRecentDiskItem);
  }, [entries, known]);

  const missing = entries.filter(
    (entry): entry is AggregatedPhotos =>
      entry.kind === 'aggregated-photos' &&
      !known?.has(entry.feedId) &&
      entry.files.length < entry.totalCount,
  );
  const loadMissing = async (name: ActionName) => {
    if (underway.current?.selected === selected) {
      underway.current.name = name;
      return;
    }
    const load = { selected, name };
    underway.current = load;
    const files = new Map<string, RecentFeedItem[]>();
    const stopWaiting = showWaiting();
    try {
      for (const group of missing) files.set(group.feedId, await loadFeedFiles(group));
    } catch (error) {
      if (newest.current !== selected) return;
      if (load.name !== 'download' && load.name !== 'turboDownload') return showFailure(messageOf(error));
      const incomplete = missing.filter(({ feedId }) => !files.has(feedId));
      const filesCount = incomplete.reduce((sum, group) => sum + group.files.length, 0);
      showFailure(translate('照片组全量加载失败，仅下载已加载的 {{filesCount}} 张', { filesCount }));
      for (const group of incomplete) files.set(group.feedId, group.files);
    } finally {
      stopWaiting();
      if (underway.current === load) underway.current = undefined;
    }
    // Something else was selected meanwhile, and the action was not for that.
    if (newest.current !== selected) return;
    setLoaded({ selected, files });
    setAwaited(load.name);
  };

  return {
    items,
    isWhole: !missing.length,
    loadMissing,
    awaited,
    /** The next action must not take an incomplete group for a whole one. */
    letGo(): void {
      setAwaited(undefined);
      setLoaded(undefined);
    },
  };
}

/** The actions as they are to be offered, once they know of the groups. */
export function useGroupActions(
  actions: FileActions,
  { isWhole, loadMissing, awaited, letGo }: ReturnType<typeof useWholeGroups>,
): FileActions {
  const start = useEffectEvent(() => {
    if (!awaited) return;
    letGo();
    // Now that all pictures are known, the download may be a large one.
    const action = actions[awaited] ?? (awaited === 'download' ? actions.turboDownload : undefined);
    if (action && 'onClick' in action) action.onClick();
  });
  useEffect(() => start(), [awaited]);
  if (isWhole) return actions;
  const waiting = forAllPictures.flatMap(name => {
    const action = actions[name];
    // Beside the usual download, the fast one only leads to the membership.
    if (!action || (name === 'turboDownload' && actions.download)) return [];
    return [[name, { ...action, onClick: () => void loadMissing(name) }]];
  });
  return { ...actions, ...Object.fromEntries(waiting) };
}
