import { RotateCw, X } from 'lucide-react';
import { createRoot } from 'react-dom/client';
import '../../bridge/page/globals';
import './tabBar.css';
import { useTabs } from './useTabs';

function TabBar() {
  const { tabs, activeTabId } = useTabs();
  return (
    <nav>
      {tabs.map(({ tabId, title }) => (
        <span key={tabId} className="tab" aria-current={tabId === activeTabId ? 'page' : undefined}>
          <button type="button" onClick={() => vdBridge.tab.switchTab(tabId)}>
            {title}
          </button>
          <button type="button" aria-label={`关闭 ${title}`} onClick={() => vdBridge.tab.closeTab(tabId)}>
            <X size={16} />
          </button>
        </span>
      ))}
      <button type="button" aria-label="刷新" onClick={vdBridge.tab.refresh}>
        <RotateCw size={16} />
      </button>
    </nav>
  );
}

createRoot(document.getElementById('root')!).render(<TabBar />);
