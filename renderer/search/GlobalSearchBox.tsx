import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useLocation } from 'react-router';
import { translate } from '../foundation/i18n/i18n';
import { KitIcon } from '../kit';
import { beaconSearchEntrance, beaconSearchHomepageShow } from '../telemetry/usageBeacon';
import { resultsPath } from './resultsPath';
import { SearchField } from './SearchField';
import './GlobalSearchBox.css';

const locations: Record<string, string> = { '/files/recent': 'recent_tab', '/album': 'photo_tab' };

/** Finds files from every page. */
export function GlobalSearchBox() {
  const { pathname } = useLocation();
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  /** The keys were in the field when it closed. */
  const takesFocus = useRef(false);
  useLayoutEffect(() => {
    if (!isOpen && takesFocus.current) button.current?.focus();
  }, [isOpen]);
  useEffect(() => {
    if (pathname !== resultsPath) setOpen(false);
  }, [pathname]);

  return (
    <>
      {isOpen && (
        <SearchField
          onClose={hadFocus => {
            takesFocus.current = hadFocus;
            setOpen(false);
          }}
        />
      )}
      {/* It stays: when what has the focus goes, screen readers don't say where the focus is next. */}
      <button
        ref={button}
        type="button"
        className={isOpen ? 'vd-unseen' : 'search-box'}
        tabIndex={isOpen ? -1 : undefined}
        onClick={() => {
          beaconSearchEntrance(locations[pathname] ?? 'file_tab');
          beaconSearchHomepageShow();
          takesFocus.current = false;
          setOpen(true);
        }}
      >
        <KitIcon id="search" size={16} />
        {translate('全局搜索文件名')}
      </button>
    </>
  );
}
