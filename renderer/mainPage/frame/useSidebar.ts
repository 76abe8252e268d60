import { useCallback, useEffect, useRef, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { channels } from '../../../bridge/channels';
import { translate } from '../../foundation/i18n/i18n';
import { usePlatform } from '../../foundation/platform/usePlatform';
import { useTransferBadge } from '../../transfer/useTransferBadge';
import type { IconSidebarEntry } from './IconSidebarItem';
import { navKeyOfPath } from './navKeyOfPath';

const routes: Record<string, string> = {
  home: '/',
  files: '/files/all',
  album: '/album',
  transfer: '/transfer',
  recycle: '/files/recycle',
};

/** The main sections, and the menu behind the last entry. */
export function useSidebar() {
  const { pathname } = useLocation();
  const navigate = useNavigate();
  const { ipc } = usePlatform();
  const { totalActiveCount, hasFailedTasks } = useTransferBadge();
  const [isMoreOpen, setMoreOpen] = useState(false);
  const moreEntry = useRef<HTMLButtonElement>(null);

  useEffect(
    () =>
      ipc.on(channels.tab.navigate, route => {
        if (typeof route === 'string') void navigate(route);
      }),
    [ipc, navigate],
  );

  const items: IconSidebarEntry[] = [
    { key: 'home', icon: 'home', label: translate('首页') },
    { key: 'files', icon: 'folder', label: translate('文件') },
    { key: 'album', icon: 'image', label: translate('照片') },
    {
      key: 'transfer',
      icon: 'transfer',
      label: translate('传输'),
      badge: totalActiveCount || (hasFailedTasks ? '!' : undefined),
    },
  ];
  const bottomItems: IconSidebarEntry[] = [
    { key: 'recycle', icon: 'delete', label: translate('回收站') },
    { key: 'more', icon: 'more', label: translate('更多'), ref: moreEntry },
  ];

  const onChange = (key: string) => {
    setMoreOpen(key === 'more' && !isMoreOpen);
    const route = routes[key];
    if (route && route !== pathname) void navigate(route);
  };

  return {
    entries: { items, bottomItems, activeKey: navKeyOfPath(pathname), onChange },
    moreMenu: { open: isMoreOpen, anchor: moreEntry, onClose: useCallback(() => setMoreOpen(false), []) },
  };
}
