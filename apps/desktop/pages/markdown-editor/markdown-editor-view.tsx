import { inStandardMarkdown } from '@ostral/core/markdown/standard-markdown';
import { type EditorState, TextSelection } from '@tiptap/pm/state';
import { EditorContent, useEditor } from '@tiptap/react';
import { type KeyboardEvent, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { cn } from '../ui/cn';
import { heldRevision } from '../ui/double-press';
import { ownsEscape } from '../ui/owns-escape';
import { useLatest } from '../ui/use-latest';
import { createEditorExtensions } from './editor-extensions';
import { findSamePlace } from './find-same-place';
import { LinkTargets } from './link-targets';
import { MarkdownExporter } from './markdown-exporter';
import { offerSameRow } from './markdown-table';
import { showsAllWords } from './shows-all-words';

/** What an editor held that was replaced while the user was in it, and what they type over the words selected there. */
export type LeftEditor = { state: EditorState; word?: string } | undefined;

export interface MarkdownEditorProps {
  /** Read once, each time that the editor starts. */
  initialContent: string | (() => string);
  /** The whole document after each change; loading and selecting are no changes. */
  onChange?: (markdown: string) => void;
  /** Never called for a document that the editor cannot show. */
  onShown?: () => void;
  placeholder?: string;
  /** Below the text stands where its links lead. */
  showsLinkTargets?: boolean;
  className?: string;
  left: RefObject<LeftEditor>;
  /** Another text waits until the user has finished the word that they are composing, as in Japanese. */
  isOutdated: boolean;
  onComposing: (isComposing: boolean) => void;
}

/** Of the line that the caret is at the end of, if it is at one. */
function endsWithBlank({ selection: { $head } }: Pick<EditorState, 'selection'>): boolean | undefined {
  const { parent, parentOffset } = $head;
  return parentOffset === parent.content.size ? /\s$/.test(parent.textContent) : undefined;
}

/** Selects what an input method has made of the selection that `begun` had. */
function selectComposed(state: EditorState, begun: EditorState): EditorState {
  const { from, to } = begun.selection;
  const end = to + state.doc.content.size - begun.doc.content.size;
  return state.apply(state.tr.setSelection(TextSelection.create(state.doc, from, end)));
}

/** A document that cannot be drawn whole is edited as plain text. */
export function MarkdownEditorView({
  initialContent,
  onChange,
  onShown,
  placeholder = 'Write something...',
  showsLinkTargets = false,
  className,
  left,
  isOutdated,
  onComposing,
}: MarkdownEditorProps) {
  const report = useLatest(isOutdated ? undefined : onChange);
  const [written] = useState(initialContent);
  const [content] = useState(() => inStandardMarkdown(written));
  const [options] = useState(() => ({
    extensions: createEditorExtensions(placeholder),
    content,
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
    onUpdate: ({ editor }) => report.current?.(exporter.export(editor)),
  });
  const [exporter] = useState(() => new MarkdownExporter(written));
  const [isPlain] = useState(() => !showsAllWords(editor.state.doc, written));
  const plain = useRef<HTMLTextAreaElement>(null);
  const end = useRef<HTMLSpanElement>(null);
  // What the user types next belongs here. Left alone, the focus would go to the chat, and half a sentence with it.
  useLayoutEffect(() => {
    // An editor that a busy machine shows too late has been given up, and another one follows.
    if (editor.isDestroyed) return;
    const { view } = editor;
    const field = plain.current ?? view.dom;
    if (left.current) {
      const { state, word } = left.current;
      const place = view.state.tr.setSelection(findSamePlace(state, view.state.doc));
      // Markdown keeps no blank at the end of a line, and the next word would join the last one.
      if (endsWithBlank(state) === true && endsWithBlank(place) === false)
        place.insertText(' ').setMeta('preventUpdate', true);
      view.dispatch(place.scrollIntoView());
      (plain.current ?? view).focus();
      offerSameRow(state, editor);
      if (word !== undefined) view.dispatch(view.state.tr.insertText(word));
    }
    left.current = undefined;
    return () => {
      if (field.contains(document.activeElement)) left.current ??= { state: editor.state };
    };
  }, [editor, left]);
  const begun = useRef(editor.state);
  /** With the part of the word that the new text has, too. */
  const outdated = useRef(editor.state);
  useLayoutEffect(() => {
    if (isOutdated) outdated.current = selectComposed(editor.state, begun.current);
  }, [editor, isOutdated]);
  const reportShown = useLatest(onShown);
  useEffect(() => {
    if (!editor.isDestroyed) reportShown.current?.();
  }, [editor, reportShown]);

  function finishWord(): void {
    if (isOutdated) {
      const { doc, selection } = selectComposed(editor.state, begun.current);
      left.current = { state: outdated.current, word: doc.textBetween(selection.from, selection.to) };
      heldRevision.shownAt = performance.now();
    }
    onComposing(false);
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
        <textarea
          {...own}
          ref={plain}
          dir="auto"
          aria-label={placeholder}
          placeholder={placeholder}
          className={cn(
            'field-sizing-content block min-h-25 w-full resize-none bg-transparent outline-none',
            className,
          )}
          defaultValue={written}
          onChange={({ target }) => onChange?.(target.value)}
        />
      ) : (
        <EditorContent
          {...own}
          editor={editor}
          className={className}
          onCompositionStartCapture={() => {
            begun.current = editor.state;
            onComposing(true);
          }}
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
