import type { PointerEvent } from 'react';
import type { TabInfo } from '../../common/bridgeRecords';
import { translate, translateRuntimeText } from '../foundation/i18n/i18n';
import { useLanguage } from '../foundation/i18n/useLanguage';
import { Mark } from '../kit/drawings/marks';
import { KitIcon } from '../kit/icons/KitIcon';
import { useWindowState } from '../windowControls/useWindowState';
import { WindowControls } from '../windowControls/WindowControls';
import { useTabs } from './useTabs';
import './tabBar.css';

const hiddenTitles = new Set(['测试页面']);

/** The strip above the pages of the main window. */
export function TabBar({ isWindows }: { isWindows: boolean }) {
  useLanguage();
  const { tabs, activeTabId, switchTab } = useTabs();
  const { isMaximized, isFullScreen } = useWindowState();
  const homeTab = tabs[0];
  const shown = tabs.filter(({ title }) => !hiddenTitles.has(title));

  return (
    <header
      className="tab-bar"
      data-fullscreen={isFullScreen || undefined}
      {...(isWindows && { onPointerDown: dragWindow, onDoubleClick: toggleMaximized })}
    >
      <nav>
        {shown.map(tab => (
          <Tab
            key={tab.tabId}
            tab={tab}
            isHome={tab === homeTab}
            isActive={tab.tabId === activeTabId}
            onSwitch={() => switchTab(tab.tabId)}
          />
        ))}
      </nav>
      <button
        type="button"
        className="tab-bar-refresh"
        title={translate('刷新')}
        aria-label={translate('刷新')}
        onClick={refresh}
      >
        <KitIcon id="refresh" size={16} />
      </button>
      {isWindows && <WindowControls isMaximized={isMaximized} />}
    </header>
  );
}

interface TabProps {
  tab: TabInfo;
  isHome: boolean;
  isActive: boolean;
  onSwitch(): void;
}

function Tab({ tab: { tabId, title }, isHome, isActive, onSwitch }: TabProps) {
  return (
    <span className="tab" data-home={isHome || undefined} aria-current={isActive ? 'page' : undefined}>
      <button type="button" className="tab-title" onClick={onSwitch}>
        {isHome && <Mark size={16} />}
        <span>{translateRuntimeText(title)}</span>
      </button>
      {!isHome && (
        <button
          type="button"
          className="tab-close"
          title={translate('关闭')}
          aria-label={translate('关闭')}
          onClick={() => vdBridge.tab.closeTab(tabId)}
        >
          <KitIcon id="close" size={12} />
        </button>
      )}
    </span>
  );
}

function refresh(): void {
  if (vdBridge.tab?.refresh) vdBridge.tab.refresh();
  else console.error('[tab-bar refresh] the bridge has no refresh operation');
}

const isOnControl = (target: EventTarget) => (target as Element).closest('button, .tab') !== null;

/** Where the system draws no title bar, the empty strip stands in for it. */
function dragWindow({ target, button, screenX, screenY }: PointerEvent): void {
  if (button !== 0 || isOnControl(target)) return;
  vdBridge.window.startDragging(screenX, screenY);
  document.addEventListener('pointerup', () => vdBridge.window.stopDragging(), { once: true });
}

async function toggleMaximized({ target }: { target: EventTarget }): Promise<void> {
  if (isOnControl(target)) return;
  const isMaximized = await vdBridge.window.isMaximized().catch(() => undefined);
  if (isMaximized === undefined) return;
  if (isMaximized) vdBridge.window.unmaximize();
  else vdBridge.window.maximize();
}
