import { FileThumb } from '../fileList/controls/FileThumb';
import { fileKindOfItem } from '../fileList/kinds/fileKinds';
import { translate } from '../foundation/i18n/i18n';
import { Button, EllipsisText, MarkedText, Tag } from '../kit';
import type { SearchHit } from './records';
import { searchHitToDiskItem } from './searchHitToDiskItem';
import { suggestionsOf } from './suggestionsOf';
import {
  useNoteSearchItems,
  useNoteSearchStatus,
  useSearchError,
  useSearchItems,
  useSearchKeyword,
  useSearchStatus,
} from './useSearch';

interface SuggestionsProps {
  keyword: string;
  onChoose: (hit: SearchHit) => void;
  onMore: () => void;
}

/** The first hits for what stands in the search box. */
export function Suggestions({ keyword, onChoose, onMore }: SuggestionsProps) {
  const hits = useSuggestions(keyword);
  return (
    <>
      <div className="search-list__head">
        {translate('文件名')}
        <Button variant="text" size="small" onClick={onMore}>
          {translate('更多')}
        </Button>
      </div>
      {typeof hits === 'string' ? (
        <p className="search-list__note" role="status">
          {hits}
        </p>
      ) : (
        hits.map(hit => <Suggestion key={hit.key} hit={hit} keyword={keyword} onChoose={onChoose} />)
      )}
    </>
  );
}

/** A text says why there are none. */
function useSuggestions(keyword: string): SearchHit[] | string {
  const files = useSearchItems();
  const notes = useNoteSearchItems();
  const searchedFor = useSearchKeyword();
  const status = useSearchStatus();
  const noteStatus = useNoteSearchStatus();
  const error = useSearchError();
  const isAnswered = searchedFor === keyword && status !== 'loading' && noteStatus !== 'loading';
  // Until the answer is there, those of the search before that still fit.
  const fits = ({ name }: SearchHit) => isAnswered || name.toLowerCase().includes(keyword.toLowerCase());
  const hits = suggestionsOf(files.filter(fits), notes.filter(fits));
  if (hits.length) return hits;
  return isAnswered ? (error ?? translate('未找到相关内容')) : translate('搜索中...');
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
