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

  if (isOpen) {
    return (
      <SearchField
        onClose={hadFocus => {
          takesFocus.current = hadFocus;
          setOpen(false);
        }}
      />
    );
  }
  return (
    <button
      ref={button}
      type="button"
      className="search-box"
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
  );
}
