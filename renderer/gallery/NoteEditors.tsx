import { useState } from 'react';
import { Button } from '../kit';
import { type MarkdownMode, MarkdownNoteEditor } from '../note/editors/MarkdownNoteEditor';
import { RichTextNoteEditor } from '../note/editors/RichTextNoteEditor';
import { sample } from './sample';
import './samples.css';

/** Both editors of notes, in panes as on the page of notes. */
export function NoteEditors() {
  const [richText, setRichText] = useState(
    sample(
      '<p>周末计划</p><p>去<strong>植物园</strong>看展</p><ul><li data-list="checked">买票</li></ul>',
      '<p>Weekend</p><p>See the <strong>gardens</strong></p><ul><li data-list="checked">Tickets</li></ul>',
    ),
  );
  const [markdown, setMarkdown] = useState(
    sample('# 周末计划\n\n- 去**植物园**看展\n', '# Weekend\n\n- See the **gardens**\n'),
  );
  const [mode, setMode] = useState<MarkdownMode>('split');
  return (
    <div className="sample-notes">
      <div className="sample-notes__pane">
        <Button>{sample('工作', 'Work')} ▾</Button>
        <RichTextNoteEditor value={richText} onChange={setRichText} />
        <Button>{sample('已保存', 'Saved')}</Button>
      </div>
      <div className="sample-notes__pane">
        <Button>{sample('工作', 'Work')} ▾</Button>
        <MarkdownNoteEditor value={markdown} onChange={setMarkdown} mode={mode} onModeChange={setMode} />
        <Button>{sample('已保存', 'Saved')}</Button>
      </div>
    </div>
  );
}
