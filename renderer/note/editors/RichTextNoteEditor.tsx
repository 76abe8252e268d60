import { useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { translate } from '../../foundation/i18n/i18n';
import type { WriteListener } from './EditorText';
import { RichText } from './richText/RichText';
import 'quill/dist/quill.core.css';
import './noteEditor.css';
import './RichTextNoteEditor.css';

interface RichTextNoteEditorProps {
  /** HTML. What was written elsewhere is taken over, the editor's own texts aren't. */
  value: string;
  onWrite?: WriteListener['onWrite'];
  /** Hears of changes soon, and at once when the editor loses the focus, goes, or its window does. */
  onChange: WriteListener['onChange'];
  placeholder?: string;
  readOnly?: boolean;
}

/** One note: another one needs another `key`. */
export function RichTextNoteEditor(props: RichTextNoteEditorProps) {
  const { value, placeholder = translate('开始写笔记...'), readOnly = false } = props;
  const place = useRef<HTMLDivElement>(null);
  const editor = useRef<RichText>(undefined);
  const onWrite = useEffectEvent(async () => props.onWrite?.());
  const onChange = useEffectEvent(props.onChange);
  const open = useEffectEvent(() => {
    editor.current = new RichText(place.current!, {
      text: value,
      placeholder,
      readOnly,
      onWrite: () => onWrite(),
      onChange: (text, before) => onChange(text, before),
    });
    return () => editor.current?.close();
  });

  useLayoutEffect(() => open(), []);
  useEffect(() => void editor.current?.show(value), [value]);

  return <div ref={place} className="note-editor" />;
}
