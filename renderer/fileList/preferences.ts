import { useCallback, useMemo, useState } from 'react';
import { useUserScopedStorage } from '../foundation/account/UserScopedStorage';
import { usePlatform } from '../foundation/platform/usePlatform';
import type { ViewMode } from './controls/ViewSwitch';
import type { SortField, SortSpec } from './kinds/itemOrder';
import { docSubTabs, typeTabs } from './kinds/typeTabs';

/** A text that the account finds again after a restart. */
function useStoredText(key: string): [string | undefined, (text: string) => void] {
  const platform = usePlatform();
  const storage = useUserScopedStorage() ?? platform.storage;
  const [text, setText] = useState(() => storage.getString(key));
  const store = useCallback(
    (next: string) => {
      setText(next);
      storage.setString(key, next);
    },
    [key, storage],
  );
  return [text, store];
}

/** One of some texts; at first the first of them. */
function useChoice<Text extends string>(
  key: string,
  allowed: readonly Text[],
): [Text, (choice: Text) => void] {
  const [text, store] = useStoredText(key);
  return [allowed.find(choice => choice === text) ?? allowed[0]!, store];
}

const viewModes: ViewMode[] = ['list', 'grid'];

export const useTypeTabPreference = () => useChoice('pref:files-all:type-tab', typeTabs);
export const useDocSubTabPreference = () => useChoice('pref:files-all:doc-sub-tab', docSubTabs);
export const useViewModePreference = (key = 'pref:files-all:view-mode') => useChoice(key, viewModes);

/** The order of a page's list. `allowed` has to stay the same list. */
export function useSortPreference(
  key: string,
  allowed: readonly SortField[],
): [SortSpec, (sort: SortSpec) => void] {
  const [text, store] = useStoredText(key);
  const sort = useMemo(() => readSort(text, allowed), [text, allowed]);
  const change = useCallback(
    ({ sortBy, sortDir }: SortSpec) => store(JSON.stringify({ sortBy, sortDir })),
    [store],
  );
  return [sort, change];
}

/** Without a usable text the newest stands first. */
export function readSort(text: string | undefined, allowed: readonly SortField[]): SortSpec {
  const stored = parseObject(text);
  const sortBy = allowed.find(field => field === stored.sortBy);
  return sortBy
    ? { sortBy, sortDir: stored.sortDir === 'asc' ? 'asc' : 'desc' }
    : { sortBy: 'modifyTime', sortDir: 'desc' };
}

function parseObject(text = ''): Record<string, unknown> {
  try {
    return Object(JSON.parse(text));
  } catch {
    return {};
  }
}
