import { translate } from '../foundation/i18n/i18n';
import { Button, EllipsisText, KitIcon } from '../kit';

interface SearchHistoryListProps {
  keywords: readonly string[];
  onChoose: (keyword: string) => void;
  onClear: () => void;
}

export const SearchHistoryList = ({ keywords, onChoose, onClear }: SearchHistoryListProps) => (
  <>
    <div className="search-list__head">
      {translate('搜索历史')}
      <Button variant="text" size="small" onClick={onClear}>
        {translate('清空记录')}
      </Button>
    </div>
    {keywords.map(keyword => (
      <button key={keyword} type="button" className="search-entry" onClick={() => onChoose(keyword)}>
        <KitIcon id="history" size={16} />
        <EllipsisText text={keyword} />
      </button>
    ))}
  </>
);
