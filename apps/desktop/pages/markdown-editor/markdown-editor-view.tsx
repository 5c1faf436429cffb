import { inStandardMarkdown } from '@ostral/core/markdown/standard-markdown';
import { EditorContent, useEditor } from '@tiptap/react';
import {
  type KeyboardEvent,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { cn } from '../ui/cn';
import { heldRevision } from '../ui/double-press';
import { ownsEscape } from '../ui/owns-escape';
import { SteadyTextarea } from '../ui/steady-textarea';
import { useLatest } from '../ui/use-latest';
import { createEditorExtensions } from './editor-extensions';
import { LinkTargets } from './link-targets';
import { MarkdownExporter } from './markdown-exporter';
import { showsAllWords } from './shows-all-words';
import { type Outdated, outdate, takeOverText } from './take-over-text';

export interface MarkdownEditorProps {
  /** Read once for each version. */
  content: string | (() => string);
  /** With another one, the text was changed elsewhere. */
  version: number;
  /** The whole document after each change of the user's. */
  onChange?: (markdown: string) => void;
  /** Called for each version. Never for a document that the editor cannot show. */
  onShown?: () => void;
  placeholder?: string;
  /** Below the text stands where its links lead. */
  showsLinkTargets?: boolean;
  className?: string;
}

/** A document that cannot be drawn whole is edited as plain text. */
export function MarkdownEditorView({
  content,
  version,
  onChange,
  onShown,
  placeholder = 'Write something...',
  showsLinkTargets = false,
  className,
}: MarkdownEditorProps) {
  const read = () => ({ version, text: typeof content === 'string' ? content : content() });
  const [first] = useState(read);
  const [written, setWritten] = useState(first);
  if (written.version !== version) setWritten(read());
  /** What is shown while another text waits until the user has finished the word that they compose, as in Japanese. */
  const outdated = useRef<Outdated>(undefined);
  const exporter = useMemo(() => new MarkdownExporter(written.text), [written]);
  const [options] = useState(() => ({
    extensions: createEditorExtensions(placeholder),
    content: inStandardMarkdown(first.text),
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
    contentType: 'markdown',
    onTransaction({ transaction, appendedTransactions }) {
      for (const { mapping } of [transaction, ...appendedTransactions])
        outdated.current?.mapping.appendMapping(mapping);
    },
    onUpdate: ({ editor }) => {
      if (!outdated.current) onChange?.(exporter.export(editor));
    },
  });
  const [isPlain, setIsPlain] = useState(() => !showsAllWords(editor.state.doc, first.text));
  const [typed, setTyped] = useState({ over: first, text: first.text });
  const plain = useRef<HTMLTextAreaElement>(null);
  const end = useRef<HTMLSpanElement>(null);
  const hadFocus = useRef(false);

  const reportShown = useLatest(onShown);
  useEffect(() => {
    if (!editor.isDestroyed) reportShown.current?.();
  }, [editor, reportShown]);
  const showWritten = useCallback(() => {
    hadFocus.current = (plain.current ?? editor.view.dom).contains(document.activeElement);
    const doc = takeOverText(editor, inStandardMarkdown(written.text), outdated.current);
    outdated.current = undefined;
    setIsPlain(!showsAllWords(doc, written.text));
    reportShown.current?.();
  }, [editor, written, reportShown]);
  useLayoutEffect(() => {
    // An editor that a busy machine shows too late has been given up, and another one follows.
    if (written === first || editor.isDestroyed) return;
    if (editor.view.composing) outdated.current ??= outdate(editor.state.doc);
    else showWritten();
  }, [editor, first, written, showWritten]);
  // What the user types next belongs here. Left alone, the focus would go to the chat, and half a sentence with it.
  useLayoutEffect(() => {
    if (hadFocus.current) (isPlain ? plain.current : editor.view)?.focus();
  }, [editor, isPlain]);

  function finishWord(): void {
    if (!outdated.current) return;
    showWritten();
    heldRevision.shownAt = performance.now();
    onChange?.(exporter.export(editor));
  }

  /** The tables and code blocks inside are tab stops of their own, so the focus is put behind them. */
  function leaveByKey({ key, shiftKey, nativeEvent, defaultPrevented }: KeyboardEvent): void {
    const isTab = key === 'Tab' && !shiftKey && !defaultPrevented;
    if (isTab || (key === 'Escape' && !nativeEvent.isComposing)) end.current?.focus();
  }

  const own = { ...ownsEscape, onKeyDown: leaveByKey };
  return (
    <>
      {isPlain ? (
        <SteadyTextarea
          {...own}
          ref={plain}
          aria-label={placeholder}
          placeholder={placeholder}
          className={cn(
            'field-sizing-content block min-h-25 w-full resize-none bg-transparent outline-none',
            className,
          )}
          value={typed.over === written ? typed.text : written.text}
          onChange={({ target }) => {
            setTyped({ over: written, text: target.value });
            onChange?.(target.value);
          }}
        />
      ) : (
        <EditorContent
          {...own}
          editor={editor}
          className={className}
          onCompositionEnd={finishWord}
          // Not every click that ends a word is announced as its end.
          onMouseDownCapture={finishWord}
        />
      )}
      <span ref={end} tabIndex={-1} className="absolute outline-none" />
      {showsLinkTargets && !isPlain && <LinkTargets editor={editor} />}
    </>
  );
}
