import {
  type ChangeEvent,
  type KeyboardEvent,
  type MouseEvent,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react';
import { isFocusFree } from './focus-rest';
import { ownsEscape } from './owns-escape';
import { useFlushOnLeave } from './use-flush-on-leave';
import { useLatest } from './use-latest';

interface InlineRenameOptions {
  value: string;
  /**
   * Receives the trimmed name, and only when it is new and not empty. It reports its own failures, and answers false for
   * one, which leaves the name in the field.
   */
  onCommit: (name: string) => unknown;
}

export function useInlineRename({ value, onCommit }: InlineRenameOptions) {
  const [draft, setDraft] = useState<string | null>(null);
  const inputRef = useRef<HTMLInputElement>(null);
  // Enter and Escape are both followed by a blur, which must find the edit done.
  const edit = useRef({ done: true, fromMenu: false, committed: Promise.resolve() });
  const latest = useLatest({ draft, value, onCommit });

  function startEdit({ fromMenu = false, caretAtEnd = false } = {}): void {
    setDraft(value);
    Object.assign(edit.current, { done: false, fromMenu });
    setTimeout(() => {
      const input = inputRef.current;
      input?.focus();
      input?.setSelectionRange(caretAtEnd ? input.value.length : 0, input.value.length);
    });
  }

  function finish(): void {
    edit.current.done = true;
    setDraft(null);
  }

  async function save(): Promise<void> {
    const { draft, value, onCommit } = latest.current;
    const name = draft?.trim();
    if (!name || name === value || (await onCommit(name)) !== false) return;
    edit.current.done = false;
    setDraft((typedSince) => typedSince ?? name);
    setTimeout(() => isFocusFree() && inputRef.current?.focus());
  }

  function commit(): Promise<void> {
    if (!edit.current.done) {
      finish();
      edit.current.committed = save();
    }
    return edit.current.committed;
  }

  function commitQuietly(): void {
    commit().catch((error) => console.warn('[useInlineRename] Failed to rename:', error));
  }

  // A row that is scrolled away goes without a blur.
  const leave = useLatest(commitQuietly);
  useEffect(() => () => leave.current(), [leave]);
  // A window that closes has taken the focus away, and the new name may take several steps to save.
  useFlushOnLeave(useCallback(() => edit.current.committed, []));

  return {
    editing: draft !== null,
    startEdit,
    commit,
    /** For a menu's `onCloseAutoFocus`: keeps focus in the field after a rename item was chosen. */
    handleMenuCloseAutoFocus(event: Event): void {
      if (!edit.current.fromMenu) return;
      edit.current.fromMenu = false;
      event.preventDefault();
      // While the menu was animating out it may have kept the focus to itself.
      inputRef.current?.focus();
    },
    inputProps: {
      ...ownsEscape,
      ref: inputRef,
      value: draft ?? value,
      onChange: (event: ChangeEvent<HTMLInputElement>) => setDraft(event.target.value),
      onBlur(event: { relatedTarget: Element | null }): void {
        const takenByClosingMenu = edit.current.fromMenu && event.relatedTarget?.closest('[role="menu"]');
        if (!takenByClosingMenu) setTimeout(commitQuietly);
      },
      onKeyDown(event: KeyboardEvent): void {
        event.stopPropagation();
        if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
        event.preventDefault();
        if (event.key === 'Enter') commitQuietly();
        else finish();
      },
    },
    triggerProps: {
      onDoubleClick(event: MouseEvent): void {
        event.preventDefault();
        event.stopPropagation();
        startEdit();
      },
    },
  };
}
