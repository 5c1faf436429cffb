import { AnimatePresence, motion, useIsPresent } from 'motion/react';
import { type KeyboardEvent, memo, type ReactNode, useEffect, useRef } from 'react';
import { cn } from '../ui/cn';
import { isDoublePress } from '../ui/double-press';
import { isFocusFree } from '../ui/focus-rest';
import type { FreeformInputProps } from './composer-props';
import { FreeformInput } from './freeform-input';
import type { RichInputHandle } from './rich-input/rich-input-handle';
import { StructuredInputView, type StructuredInputViewProps } from './structured/structured-input-view';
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

interface InputContainerProps extends FreeformInputProps {
  /** The form that takes the place of free text. */
  structuredInput?: StructuredInputViewProps;
  ultrathinkEnabled?: boolean;
  onAnimatedHeightChange?: (delta: number) => void;
}

/** Most of a turn's events leave it alone, provided that the callbacks keep their identity. */
export const InputContainer = memo(function InputContainer({
  structuredInput,
  ultrathinkEnabled = false,
  onAnimatedHeightChange,
  ...composer
}: InputContainerProps) {
  const ownInputRef = useRef<RichInputHandle>(null);
  const inputRef = composer.inputRef ?? ownInputRef;
  const requestId = structuredInput?.state.data.requestId;
  const isInputHidden = Boolean(composer.compactMode && composer.isProcessing);
  const boxRef = useAnimatedHeight(
    requestId ?? (isInputHidden ? 'toolbar' : 'freeform'),
    onAnimatedHeightChange,
  );

  // Once a form is answered the user can type on, unless they have moved elsewhere meanwhile.
  const hadForm = useRef(false);
  const formLeftAt = useRef(Number.NEGATIVE_INFINITY);
  useEffect(() => {
    if (hadForm.current && !requestId) formLeftAt.current = performance.now();
    if (hadForm.current && !requestId && (isFocusFree() || boxRef.current?.contains(document.activeElement)))
      inputRef.current?.focus();
    hadForm.current = requestId !== undefined;
  }, [requestId, inputRef, boxRef]);

  /** A second Enter was meant for the form, and would send the draft that has come back in its place. */
  function dropSecondEnter(event: KeyboardEvent): void {
    if (event.key !== 'Enter' || !isDoublePress(formLeftAt.current)) return;
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    <div
      ref={boxRef}
      onKeyDownCapture={dropSecondEnter}
      // What the user has typed since is theirs to send.
      onInput={() => {
        formLeftAt.current = Number.NEGATIVE_INFINITY;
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
            <FreeformInput {...composer} inputRef={inputRef} unstyled />
          )}
        </CrossFade>
      </AnimatePresence>
    </div>
  );
});
