import { FileThumb } from '../fileList/controls/FileThumb';
import { fileKindOfItem } from '../fileList/kinds/fileKinds';
import { translate } from '../foundation/i18n/i18n';
import { Button, EllipsisText, MarkedText, Tag } from '../kit';
import { hitIdOf, type SearchHit } from './records';
import { searchHitToDiskItem } from './searchHitToDiskItem';
import { suggestionsOf } from './suggestionsOf';
import {
  useNoteSearchItems,
  useNoteSearchStatus,
  useNoteSearchTotal,
  useSearchError,
  useSearchItems,
  useSearchKeyword,
  useSearchStatus,
  useSearchTotal,
} from './useSearch';

interface SuggestionsProps {
  keyword: string;
  onChoose: (hit: SearchHit) => void;
  onMore: () => void;
}

/** The first hits for what stands in the search box. */
export function Suggestions({ keyword, onChoose, onMore }: SuggestionsProps) {
  const { hits, status } = useSuggestions(keyword);
  return (
    <>
      <div className="search-list__head">
        {translate('文件名')}
        <Button variant="text" size="small" onClick={onMore}>
          {translate('更多')}
        </Button>
      </div>
      {/* The same all the time: only then do screen readers say what becomes of the search. */}
      <p className={hits.length ? 'vd-unseen' : 'search-list__note'} role="status">
        {status}
      </p>
      {hits.map(hit => (
        <Suggestion key={hitIdOf(hit)} hit={hit} keyword={keyword} onChoose={onChoose} />
      ))}
    </>
  );
}

function useSuggestions(keyword: string): { hits: SearchHit[]; status: string } {
  const files = useSearchItems();
  const notes = useNoteSearchItems();
  const searchedFor = useSearchKeyword();
  const status = useSearchStatus();
  const noteStatus = useNoteSearchStatus();
  const error = useSearchError();
  const count = useSearchTotal() + useNoteSearchTotal();
  const isAnswered = searchedFor === keyword && status !== 'loading' && noteStatus !== 'loading';
  // As long as there is no answer, those of the search before that still fit.
  const fits =
    (isFound: boolean) =>
    ({ name }: SearchHit) =>
      (isAnswered && isFound) || name.toLowerCase().includes(keyword.toLowerCase());
  const hits = suggestionsOf(
    files.filter(fits(status === 'loaded')),
    notes.filter(fits(noteStatus === 'loaded')),
  );
  // Whoever hears of hits needn't hear that the same are searched for again, as the results page does.
  if (!isAnswered) return { hits, status: hits.length ? '' : translate('搜索中...') };
  const found = hits.length ? translate('{{count}} 个结果', { count }) : translate('未找到相关内容');
  return { hits, status: error ?? found };
}

interface SuggestionProps {
  hit: SearchHit;
  keyword: string;
  onChoose: (hit: SearchHit) => void;
}

function Suggestion({ hit, keyword, onChoose }: SuggestionProps) {
  const { type, name, fileType, thumbUrl, highlightSummary = hit.summary } = hit;
  const isNote = type === 'note';
  return (
    <button type="button" className="search-entry" onClick={() => onChoose(hit)}>
      <FileThumb
        src={thumbUrl}
        fallbackType={isNote ? 'note' : fileKindOfItem(searchHitToDiskItem(hit))}
        fallbackExt={fileType}
        size={20}
      />
      <EllipsisText text={name}>
        <MarkedText text={name} keyword={keyword} />
      </EllipsisText>
      {isNote && highlightSummary && (
        <small>
          <MarkedText text={highlightSummary} keyword={keyword} />
        </small>
      )}
      {isNote && <Tag text={translate('笔记(类型)')} />}
    </button>
  );
}
