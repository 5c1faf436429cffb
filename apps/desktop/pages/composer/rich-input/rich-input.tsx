import type { ContentBadge } from '@ostral/core/transcript/content-badge';
import {
  type ClipboardEvent,
  type ComponentProps,
  type KeyboardEvent,
  type Ref,
  useCallback,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from 'react';
import { cn } from '../../ui/cn';
import { createPasteHandler, type PasteOutlets } from './paste-handler';
import {
  editRichInputText,
  readRichInputCursor,
  readRichInputText,
  readSelectedText,
  renderRichInputContent,
  selectedRangeIn,
  selectRenderableBadges,
  setRichInputCaret,
} from './rich-input-content';
import type { RichInputHandle } from './rich-input-handle';
import { getCaretRect, highlightSelectedBadges } from './rich-input-selection';
import { RotatingPlaceholder } from './rotating-placeholder';

export interface RichInputProps
  extends Omit<ComponentProps<'div'>, 'ref' | 'onChange' | 'onInput' | 'onPaste'>,
    PasteOutlets {
  ref?: Ref<RichInputHandle>;
  value: string;
  /** Called for every edit, with the caret's offset after it, and whether it was typed: not pasted, deleted or undone. */
  onChange: (text: string, caret: number, isTyped: boolean) => void;
  placeholder?: string | readonly string[];
  disabled?: boolean;
  badges?: readonly ContentBadge[];
  /** Backspace behind a chip asks for it to become plain text. */
  onBadgeUnwrap?: (badge: ContentBadge) => void;
}

/** The content is the platform's while the user types; this is what it is known to show. */
interface FieldState {
  value: string;
  badgeSignature?: string;
  caret: number;
  pendingCaret?: number;
  isComposing: boolean;
  isPasting: boolean;
  isRendering: boolean;
}

function signatureOf(badges: readonly ContentBadge[]): string {
  return badges
    .map(({ start, end, rawText, label, iconDataUrl }) => [start, end, rawText, label, iconDataUrl].join(':'))
    .join('|');
}

/** What the owner has added, if it is in front of what was there. The caret moves on with its text. */
const textPutInFront = (before: string, after: string) =>
  after.endsWith(before) ? after.slice(0, after.length - before.length) : '';

/** A plain-text field that draws ranges of its text as chips. */
export function RichInput({
  ref,
  value,
  onChange,
  placeholder = 'Type a message...',
  disabled = false,
  badges = [],
  onBadgeUnwrap,
  onKeyDown,
  onFilesPaste,
  onLongTextPaste,
  onHtmlPaste,
  className,
  ...attributes
}: RichInputProps) {
  const rootRef = useRef<HTMLDivElement>(null);
  const field = useRef<FieldState>({
    value,
    caret: value.length,
    isComposing: false,
    isPasting: false,
    isRendering: false,
  }).current;
  const placeholders = typeof placeholder === 'string' ? [placeholder] : placeholder;

  // After every render, because the owner may answer an edit with the very value it had before.
  useLayoutEffect(() => {
    const root = rootRef.current;
    const badgeSignature = signatureOf(badges);
    if (!root || field.isComposing || (value === field.value && badgeSignature === field.badgeSignature))
      return;
    const hasFocus = document.activeElement === root;
    const isAtEnd = field.caret === field.value.length;
    const caret = Math.min(
      field.pendingCaret ??
        (isAtEnd ? value.length : field.caret + textPutInFront(field.value, value).length),
      value.length,
    );
    // Drawing the content anew would take away what the user can undo.
    const canEdit = hasFocus && value !== '' && badgeSignature === field.badgeSignature;
    field.isRendering = true;
    if (!canEdit || !editRichInputText(root, field.value, value)) renderRichInputContent(root, value, badges);
    field.isRendering = false;
    if (hasFocus) setRichInputCaret(root, caret);
    Object.assign(field, { value, badgeSignature, caret, pendingCaret: undefined });
  });

  /** The platform tells of a move only after the next keys, if it is busy. */
  const followCaret = useCallback(() => {
    const root = rootRef.current;
    if (root && document.activeElement === root) field.caret = readRichInputCursor(root, field.caret);
  }, [field]);

  useEffect(() => {
    function followSelection(): void {
      followCaret();
      if (rootRef.current) highlightSelectedBadges(rootRef.current);
    }
    document.addEventListener('selectionchange', followSelection);
    return () => document.removeEventListener('selectionchange', followSelection);
  }, [followCaret]);

  useImperativeHandle(
    ref,
    () => ({
      get element() {
        return rootRef.current;
      },
      get value() {
        return field.value;
      },
      get selectionStart() {
        followCaret();
        return field.caret;
      },
      focus() {
        if (rootRef.current?.isContentEditable) rootRef.current.focus();
      },
      blur: () => rootRef.current?.blur(),
      setSelectionRange(start) {
        Object.assign(field, { caret: start, pendingCaret: start });
        const root = rootRef.current;
        // The page has one caret, which may be in another field.
        if (root && document.activeElement === root) setRichInputCaret(root, start);
      },
      getBoundingClientRect: () => rootRef.current?.getBoundingClientRect() ?? new DOMRect(),
      getCaretRect: () => (rootRef.current ? getCaretRect(rootRef.current) : undefined),
    }),
    [field, followCaret],
  );

  /** `inFront` is a text that the field does not show yet. */
  function readEdit(root: HTMLElement, isTyped: boolean, inFront = ''): void {
    if (field.isComposing || field.isRendering) return;
    const shown = readRichInputText(root);
    const text = inFront + shown;
    const caret = inFront.length + Math.min(readRichInputCursor(root, field.caret), shown.length);
    Object.assign(field, { value: text, caret, pendingCaret: undefined });
    onChange(text, caret, isTyped);
  }

  /** The platform would leave out the text that a chip stands for. */
  function handleCopy(event: ClipboardEvent<HTMLDivElement>): void {
    const text = readSelectedText(event.currentTarget);
    if (!text) return;
    event.preventDefault();
    event.clipboardData.setData('text/plain', text);
    if (event.type === 'cut') document.execCommand('delete');
  }

  const handlePaste = createPasteHandler({ onFilesPaste, onLongTextPaste, onHtmlPaste });

  function unwrapBadge(event: KeyboardEvent<HTMLDivElement>): boolean {
    const isPlainBackspace = event.key === 'Backspace' && !event.metaKey && !event.ctrlKey && !event.altKey;
    if (
      !isPlainBackspace ||
      !onBadgeUnwrap ||
      field.isComposing ||
      !selectedRangeIn(event.currentTarget)?.collapsed
    )
      return false;
    const caret = readRichInputCursor(event.currentTarget, field.caret);
    const badge = selectRenderableBadges(value, badges).find(
      ({ end }) => end === caret || (end === caret - 1 && value[end] === ' '),
    );
    if (!badge) return false;
    event.preventDefault();
    Object.assign(field, { caret, pendingCaret: caret });
    onBadgeUnwrap(badge);
    return true;
  }

  return (
    <div className="relative">
      {/* biome-ignore lint/a11y/useSemanticElements: a text area cannot hold chips */}
      <div
        ref={rootRef}
        role="textbox"
        dir="auto"
        aria-multiline
        aria-disabled={disabled}
        aria-placeholder={placeholders[0]}
        contentEditable={!disabled && 'plaintext-only'}
        tabIndex={disabled ? -1 : 0}
        className={cn(
          'peer wrap-break-word min-h-[1.5em] select-text whitespace-pre-wrap outline-none',
          disabled && 'cursor-not-allowed opacity-50',
          className,
        )}
        onFocus={({ currentTarget }) => {
          // The platform puts the caret in front of the text, also when a search or a dialog gives the focus back.
          if (document.getSelection()?.isCollapsed) setRichInputCaret(currentTarget, field.caret);
        }}
        onInput={({ currentTarget, nativeEvent }) => {
          const isText = 'inputType' in nativeEvent && nativeEvent.inputType === 'insertText';
          readEdit(currentTarget, isText && !field.isPasting);
        }}
        onCompositionStart={({ currentTarget }) => {
          field.isComposing = true;
          currentTarget.toggleAttribute('data-composing', true);
        }}
        onCompositionEnd={({ currentTarget }) => {
          field.isComposing = false;
          currentTarget.toggleAttribute('data-composing', false);
          readEdit(currentTarget, true, textPutInFront(field.value, value));
        }}
        onKeyDown={(event) => unwrapBadge(event) || onKeyDown?.(event)}
        onCopy={handleCopy}
        onCut={handleCopy}
        onPaste={(event) => {
          field.isPasting = true;
          handlePaste(event);
          field.isPasting = false;
        }}
        {...attributes}
      />
      {value === '' && (
        <RotatingPlaceholder
          placeholders={placeholders}
          className={cn(
            className,
            'pointer-events-none absolute inset-0 select-none truncate text-muted-foreground peer-data-composing:hidden',
          )}
        />
      )}
    </div>
  );
}
