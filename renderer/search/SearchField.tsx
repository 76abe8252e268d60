import { type KeyboardEvent, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { itemCategoryOf } from '../fileList/kinds/itemCategory';
import { translate } from '../foundation/i18n/i18n';
import { Button, Input, KitIcon, Popover } from '../kit';
import { beaconSearchHomepageClick, beaconSearchResultClick } from '../telemetry/usageBeacon';
import type { SearchHit } from './records';
import { resultsPath } from './resultsPath';
import { SearchHistoryList } from './SearchHistoryList';
import { Suggestions } from './Suggestions';
import { searchHitToDiskItem } from './searchHitToDiskItem';
import { useOpenHit } from './useOpenHit';
import { useSearch, useSearchHistory } from './useSearch';
import { useSearchWhileTyping } from './useSearchWhileTyping';

/** The open search box, with what it has found so far or what was searched for before. */
export function SearchField({ onClose }: { onClose: (hadFocus: boolean) => void }) {
  const { pathname, key } = useLocation();
  const navigate = useNavigate();
  const { addHistory, clearHistory } = useSearch();
  const history = useSearchHistory();
  const { openHit, preview } = useOpenHit();
  const box = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const [text, setText] = useState('');
  const [isListOpen, setListOpen] = useState(true);
  const { fieldEvents, leaveOut } = useSearchWhileTyping(text);
  const wanted = text.trim();

  const leave = useEffectEvent(() => {
    const focused = document.activeElement;
    onClose(Boolean(box.current?.contains(focused) || list.current?.contains(focused)));
    if (pathname === resultsPath) void navigate('/');
  });
  // Before the list opens, which gives the focus back to what had it then.
  useLayoutEffect(() => field.current?.focus(), []);
  useEffect(() => {
    const listen = (event: globalThis.KeyboardEvent) => {
      if (event.key === 'Escape' && !event.defaultPrevented && !event.isComposing) leave();
    };
    // Last of all: whatever lies over the page or in it may have a use for the key.
    window.addEventListener('keydown', listen);
    return () => window.removeEventListener('keydown', listen);
  }, []);

  const showResults = (keyword: string) => {
    if (!keyword) return;
    setText(keyword);
    leaveOut(keyword);
    addHistory(keyword);
    void navigate(`${resultsPath}?q=${encodeURIComponent(keyword)}`);
  };
  const lastPlace = useRef(key);
  useEffect(() => {
    if (key === lastPlace.current) return;
    const isResults = pathname === resultsPath;
    // First the list, which gives the focus back to the field.
    if (isResults && isListOpen) {
      setListOpen(false);
      return;
    }
    lastPlace.current = key;
    // The next keys are for the results.
    if (isResults) field.current?.blur();
  }, [pathname, key, isListOpen]);

  const choose = (hit: SearchHit) => {
    beaconSearchResultClick('item');
    if (hit.type === 'file') beaconSearchHomepageClick(itemCategoryOf([searchHitToDiskItem(hit)]));
    addHistory(hit.name);
    setText(hit.name);
    // The closing list would do it, which looks like somebody who begins to type.
    field.current?.focus();
    setListOpen(false);
    openHit(hit);
    if (hit.type !== 'file') onClose(false);
  };

  const press = (event: KeyboardEvent) => {
    // Before the list takes it for itself alone.
    if (event.key === 'Escape' && !event.nativeEvent.isComposing) {
      event.preventDefault();
      leave();
    }
    if (event.key !== 'ArrowDown' || event.target !== field.current) return;
    event.preventDefault();
    setListOpen(true);
    list.current?.querySelector<HTMLElement>('.search-entry')?.focus();
  };
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of the field and its list */}
      <div ref={box} onKeyDown={press}>
        <Input
          ref={field}
          className="search-field"
          value={text}
          aria-label={translate('全局搜索文件名')}
          placeholder={translate('全局搜索文件名')}
          prefix={<KitIcon id="search" size={16} />}
          suffix={
            <Button variant="text" size="small" onClick={() => leave()}>
              {translate('取消')}
            </Button>
          }
          {...fieldEvents}
          onChange={text => {
            setText(text);
            setListOpen(true);
          }}
          onClick={() => setListOpen(true)}
          onFocus={({ relatedTarget }) => {
            if (!list.current?.contains(relatedTarget)) setListOpen(true);
          }}
          onEnter={() => showResults(wanted)}
        />
        <Popover
          open={isListOpen && Boolean(wanted || history.length)}
          anchor={box}
          keepFocus
          label={translate('全局搜索文件名')}
          onClose={() => setListOpen(false)}
        >
          <div ref={list} className="search-list">
            {wanted ? (
              <Suggestions
                keyword={wanted}
                onChoose={choose}
                onMore={() => {
                  beaconSearchResultClick('more');
                  showResults(wanted);
                }}
              />
            ) : (
              <SearchHistoryList
                keywords={history}
                onChoose={keyword => {
                  beaconSearchHomepageClick('other');
                  showResults(keyword);
                }}
                onClear={clearHistory}
              />
            )}
          </div>
        </Popover>
      </div>
      {preview}
    </>
  );
}
