import { translate } from '../foundation/i18n/i18n';
import { EllipsisText, MarkedText, Tag } from '../kit';
import type { SearchHit } from './records';

/** A note with the part of its text that was found. */
export const NoteName = ({ note, keyword }: { note: SearchHit; keyword: string }) => {
  const { name, highlightSummary: summary = note.summary } = note;
  return (
    <>
      <EllipsisText text={name} data-row-name>
        <MarkedText text={name} keyword={keyword} />
      </EllipsisText>
      {summary && (
        <EllipsisText className="note-summary" text={summary}>
          <MarkedText text={summary} keyword={keyword} />
        </EllipsisText>
      )}
      <Tag text={translate('笔记')} />
    </>
  );
};
