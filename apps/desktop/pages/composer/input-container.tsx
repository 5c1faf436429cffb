import { AnimatePresence, motion, useIsPresent } from 'motion/react';
import {
  type KeyboardEvent,
  type MouseEvent,
  memo,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from 'react';
import { cn } from '../ui/cn';
import { isDoublePress } from '../ui/double-press';
import { isFocusFree } from '../ui/focus-rest';
import { useLatest } from '../ui/use-latest';
import type { FreeformInputProps } from './composer-props';
import { useEscapeInterrupt } from './escape-interrupt';
import { FreeformInput } from './freeform-input';
import { holdSentence } from './hold-sentence';
import { TYPING_PAUSE_MS } from './questions/use-typing-pause';
import type { RichInputHandle } from './rich-input/rich-input-handle';
import { StructuredInputView, type StructuredInputViewProps } from './structured/structured-input-view';
import { EscapeInterruptHint } from './toolbar/escape-interrupt-hint';
import { UltrathinkGlow } from './ultrathink';
import { useAnimatedHeight } from './use-animated-height';

function CrossFade({ children }: { children: ReactNode }) {
  const isLeaving = !useIsPresent();
  return (
    <motion.div
      inert={isLeaving}
      className={cn('shrink-0', isLeaving && 'absolute inset-x-0 bottom-0')}
      initial={{ opacity: 0 }}
      animate={{ opacity: 1 }}
      exit={{ opacity: 0 }}
      transition={{ duration: 0.1 }}
    >
      {children}
    </motion.div>
  );
}

/** Whether the user is in the middle of a sentence, and what to call at each edit of it. */
function useIsTyping(): [isTyping: boolean, onEdit: () => void] {
  const [isTyping, setTyping] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  function onEdit(): void {
    setTyping(true);
    clearTimeout(timer.current);
    // Whoever writes Japanese or Chinese may look at the candidates for longer.
    const isComposing = () => document.querySelector('[data-composing]') !== null;
    timer.current = setTimeout(() => (isComposing() ? onEdit() : setTyping(false)), TYPING_PAUSE_MS);
  }
  return [isTyping, onEdit];
}

interface InputContainerProps extends FreeformInputProps {
  /** The form that takes the place of free text. */
  structuredInput?: StructuredInputViewProps;
  ultrathinkEnabled?: boolean;
  onAnimatedHeightChange?: (delta: number) => void;
}

/** Most of a turn's events leave it alone, provided that the callbacks keep their identity. */
export const InputContainer = memo(function InputContainer({
  structuredInput: requested,
  ultrathinkEnabled = false,
  onAnimatedHeightChange,
  ...composer
}: InputContainerProps) {
  const [isTyping, onEdit] = useIsTyping();
  const [isOccupied, setOccupied] = useState(false);
  const { showEscapeOverlay } = useEscapeInterrupt();
  // A form that took the place of a half-written sentence would swallow the rest.
  const structuredInput = isTyping || isOccupied ? undefined : requested;
  const ownInputRef = useRef<RichInputHandle>(null);
  const inputRef = composer.inputRef ?? ownInputRef;
  const requestId = structuredInput?.state.data.requestId;
  const isInputHidden = Boolean(composer.compactMode && composer.isProcessing);
  const boxRef = useAnimatedHeight(
    requestId ?? (isInputHidden ? 'toolbar' : 'freeform'),
    onAnimatedHeightChange,
  );

  const draft = useLatest(composer);
  const shownId = useRef(requestId);
  /** When a form or the composer took the other's place, unless the user has turned to it since. */
  const replacedAt = useRef(Number.NEGATIVE_INFINITY);
  /** Whether the last press here was one of the mouse, which no second Enter follows by mistake. */
  const isByMouse = useRef(false);
  useEffect(() => {
    const formerId = shownId.current;
    if (formerId === requestId) return;
    shownId.current = requestId;
    replacedAt.current = performance.now();
    // The user may have moved elsewhere meanwhile.
    if (!isFocusFree() && !boxRef.current?.contains(document.activeElement)) return;
    // Once a form is answered they can type on.
    if (!requestId) inputRef.current?.focus();
    if (formerId) return;
    const { typed, release } = holdSentence(Boolean(draft.current.inputValue?.trim()));
    void typed.then((text) => {
      const { inputValue = '', onInputChange } = draft.current;
      if (text.trim()) onInputChange?.(inputValue + text.trimEnd());
    });
    return release;
  }, [requestId, inputRef, boxRef, draft]);

  function dropPress(event: KeyboardEvent | MouseEvent): void {
    event.preventDefault();
    event.stopPropagation();
  }

  /** A second Enter was meant for the form, and would send the draft that has come back in its place. */
  function dropSecondEnter(event: KeyboardEvent): void {
    const isAfterClick = isByMouse.current;
    isByMouse.current = false;
    if (event.key === 'Enter' && !requestId && !isAfterClick && isDoublePress(replacedAt.current))
      dropPress(event);
  }

  /** It was meant for what was here before: Stop for a form's Submit, or the other way round. */
  function dropEarlyClick(event: MouseEvent): void {
    const button = event.target instanceof Element && event.target.closest('button');
    if (!button) return;
    // Whoever marks an answer has seen the question.
    if (event.detail < 2 && button.matches('[data-question-row]'))
      replacedAt.current = Number.NEGATIVE_INFINITY;
    else if (isDoublePress(replacedAt.current)) dropPress(event);
  }

  return (
    <div
      ref={boxRef}
      onPointerDownCapture={() => {
        isByMouse.current = true;
      }}
      onKeyDownCapture={dropSecondEnter}
      onClickCapture={dropEarlyClick}
      onInput={() => {
        // What the user has typed since is theirs to send.
        replacedAt.current = Number.NEGATIVE_INFINITY;
        if (!structuredInput) onEdit();
      }}
      className={cn(
        'input-container relative flex flex-col overflow-clip',
        !structuredInput && 'justify-end',
      )}
    >
      <UltrathinkGlow enabled={ultrathinkEnabled} />
      <AnimatePresence initial={false}>
        <CrossFade key={requestId ?? 'freeform'}>
          {structuredInput ? (
            <StructuredInputView {...structuredInput} unstyled />
          ) : (
            <FreeformInput {...composer} inputRef={inputRef} onOccupiedChange={setOccupied} unstyled />
          )}
        </CrossFade>
      </AnimatePresence>
      {structuredInput && (
        // Whoever wants to be rid of the form would otherwise end the whole turn unawares. Its buttons stay in reach.
        <EscapeInterruptHint
          isVisible={Boolean(composer.isProcessing) && showEscapeOverlay}
          className="pointer-events-none inset-auto bottom-3 left-4 h-8 rounded-lg px-3"
        />
      )}
    </div>
  );
});
