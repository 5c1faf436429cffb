import { EditorContent, useEditor } from '@tiptap/react';
import { type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { ownsEscape } from '../ui/owns-escape';
import { useLatest } from '../ui/use-latest';
import { readDocument } from './document-tree';
import { createEditorExtensions } from './editor-extensions';
import { LinkTargets } from './link-targets';
import { MarkdownExporter } from './markdown-exporter';
import { takeOverText } from './take-over-text';

export interface MarkdownEditorProps {
  /** Read once for each version. */
  content: string;
  /** With another one, the text was changed elsewhere. */
  version: number;
  /** The whole document after each change of the user's. */
  onChange?: (markdown: string) => void;
  /** Called for each version. */
  onShown?: () => void;
  placeholder?: string;
  /** Below the text stands where its links lead. */
  showsLinkTargets?: boolean;
  className?: string;
}

export function MarkdownEditorView({
  content,
  version,
  onChange,
  onShown,
  placeholder = 'Write something...',
  showsLinkTargets = false,
  className,
}: MarkdownEditorProps) {
  const [first] = useState({ version, text: content });
  const [written, setWritten] = useState(first);
  if (written.version !== version) setWritten({ version, text: content });
  const exporter = useMemo(() => new MarkdownExporter(written.text), [written]);
  const [options] = useState(() => ({
    extensions: createEditorExtensions(placeholder),
    content: readDocument(first.text),
    // Otherwise, the library would show an empty text in place of one that it cannot take.
    enableContentCheck: true,
    onContentError({ error }: { error: Error }) {
      throw error;
    },
    editorProps: {
      attributes: {
        class: 'markdown-content markdown-editor',
        role: 'textbox',
        'aria-multiline': 'true',
        'aria-label': placeholder,
      },
    },
  }));
  const editor = useEditor({
    ...options,
    onUpdate: ({ editor }) => onChange?.(exporter.export(editor)),
  });
  const end = useRef<HTMLSpanElement>(null);

  const reportShown = useLatest(onShown);
  useEffect(() => {
    if (!editor.isDestroyed) reportShown.current?.();
  }, [editor, reportShown]);
  useLayoutEffect(() => {
    // An editor that a busy machine shows too late has been given up, and another one follows.
    if (written === first || editor.isDestroyed) return;
    takeOverText(editor, written.text);
    reportShown.current?.();
  }, [editor, first, written, reportShown]);

  /** The tables and code blocks inside are tab stops of their own, so the focus is put behind them. */
  function leaveByKey({ key, shiftKey, nativeEvent, defaultPrevented }: KeyboardEvent): void {
    const isTab = key === 'Tab' && !shiftKey && !defaultPrevented;
    if (isTab || (key === 'Escape' && !nativeEvent.isComposing)) end.current?.focus();
  }

  return (
    <>
      <EditorContent {...ownsEscape} onKeyDown={leaveByKey} editor={editor} className={className} />
      <span ref={end} tabIndex={-1} className="absolute outline-none" />
      {showsLinkTargets && <LinkTargets editor={editor} />}
    </>
  );
}
