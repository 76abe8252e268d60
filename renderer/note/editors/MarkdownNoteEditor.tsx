import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import { SegmentedSwitch } from '../../kit';
import type { WriteListener } from './EditorText';
import { MarkdownPreview } from './markdown/MarkdownPreview';
import { MarkdownText } from './markdown/MarkdownText';
import '../../../resources/look/noteText.css';
import './noteEditor.css';
import './MarkdownNoteEditor.css';

export type MarkdownMode = 'edit' | 'preview' | 'split';

interface MarkdownNoteEditorProps {
  /** What was written elsewhere is taken over, the editor's own texts aren't. */
  value: string;
  onWrite?: WriteListener['onWrite'];
  /** Hears of changes soon, and at once when the editor loses the focus, goes, or its window does. */
  onChange: WriteListener['onChange'];
  mode?: MarkdownMode;
  onModeChange?: (mode: MarkdownMode) => void;
  readOnly?: boolean;
}

/** One note: another one needs another `key`. */
export function MarkdownNoteEditor({ readOnly = false, ...editing }: MarkdownNoteEditorProps) {
  return (
    <div className="note-editor">
      {readOnly ? (
        <div className="note-editor__text markdown-editor" data-theme="light">
          <MarkdownPreview text={editing.value} />
        </div>
      ) : (
        <Editing {...editing} />
      )}
    </div>
  );
}

function Editing({
  value,
  mode = 'edit',
  onModeChange,
  ...props
}: Omit<MarkdownNoteEditorProps, 'readOnly'>) {
  const place = useRef<HTMLDivElement>(null);
  const editor = useRef<MarkdownText>(undefined);
  const [text, setText] = useState(value);
  const onWrite = useEffectEvent(async () => props.onWrite?.());
  const onChange = useEffectEvent((newText: string, before: string) => {
    setText(newText);
    props.onChange(newText, before);
  });
  const open = useEffectEvent(() => {
    editor.current = new MarkdownText(place.current!, value, {
      onWrite: () => onWrite(),
      onChange: (newText, before) => onChange(newText, before),
    });
    return () => editor.current?.close();
  });

  useLayoutEffect(() => open(), []);
  useEffect(() => {
    if (editor.current) setText(editor.current.show(value));
  }, [value]);

  return (
    <>
      <div className="note-editor__tools markdown-editor__modes">
        <SegmentedSwitch
          ariaLabel={translate('视图切换')}
          options={[
            { key: 'edit', label: translate('编辑'), icon: 'edit' },
            { key: 'preview', label: translate('预览'), icon: 'browse' },
            { key: 'split', label: translate('双屏'), icon: 'layout' },
          ]}
          value={mode}
          onChange={chosen => onModeChange?.(chosen)}
        />
      </div>
      <div className="note-editor__text markdown-editor" data-theme="light">
        <div ref={place} className="markdown-editor__text" hidden={mode === 'preview'} />
        {mode !== 'edit' && <MarkdownPreview text={text} />}
      </div>
    </>
  );
}
