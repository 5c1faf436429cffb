import { AnimatePresence, motion, useIsPresent } from 'motion/react';
import {
  type KeyboardEvent,
  type MouseEvent,
  memo,
  type ReactNode,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { cn } from '../ui/cn';
import { isDoublePress } from '../ui/double-press';
import { isFocusFree } from '../ui/focus-rest';
import type { FreeformInputProps } from './composer-props';
import { useEscapeInterrupt } from './escape-interrupt';
import { FreeformInput } from './freeform-input';
import type { RichInputHandle } from './rich-input/rich-input-handle';
import { StructuredInputView, type StructuredInputViewProps } from './structured/structured-input-view';
import { WaitingRequest } from './structured/waiting-request';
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

interface InputContainerProps extends FreeformInputProps {
  /** The form that takes the place of free text. */
  structuredInput?: StructuredInputViewProps;
  ultrathinkEnabled?: boolean;
  onAnimatedHeightChange?: (delta: number) => void;
}

/**
 * A begun message keeps its field: what the agent asks meanwhile stands above it. Where a form and the free text take each
 * other's place, Enter and clicks count only after a moment, since they were meant for what was there before.
 *
 * Most of a turn's events leave it alone, provided that the callbacks keep their identity.
 */
export const InputContainer = memo(function InputContainer({
  structuredInput: requested,
  ultrathinkEnabled = false,
  onAnimatedHeightChange,
  ...composer
}: InputContainerProps) {
  const [isBegun, setBegun] = useState(
    () => Boolean(composer.inputValue?.trim()) || Boolean(composer.attachmentsValue?.length),
  );
  const requestedId = requested?.state.data.requestId;
  const [asked, setAsked] = useState({ id: requestedId, isWaiting: isBegun });
  // A form that waits does not come by itself: what is sent or deleted may be followed by the next words.
  if (asked.id !== requestedId) setAsked({ id: requestedId, isWaiting: isBegun });
  const { showEscapeOverlay } = useEscapeInterrupt();
  const structuredInput = asked.isWaiting ? undefined : requested;
  const ownInputRef = useRef<RichInputHandle>(null);
  const inputRef = composer.inputRef ?? ownInputRef;
  const requestId = structuredInput?.state.data.requestId;
  const isInputHidden = Boolean(composer.compactMode && composer.isProcessing);
  const boxRef = useAnimatedHeight(
    requestId ?? (isInputHidden ? 'toolbar' : 'freeform'),
    onAnimatedHeightChange,
  );

  const shownId = useRef(requestId);
  const replacedAt = useRef(Number.NEGATIVE_INFINITY);
  // At once, since the next press may come before the screen is drawn.
  useLayoutEffect(() => {
    if (shownId.current === requestId) return;
    shownId.current = requestId;
    replacedAt.current = performance.now();
    // Once a form is answered they can type on, unless they have moved elsewhere meanwhile.
    if (!requestId && (isFocusFree() || boxRef.current?.contains(document.activeElement)))
      inputRef.current?.focus();
  }, [requestId, inputRef, boxRef]);

  function dropEarlyPress(event: KeyboardEvent | MouseEvent): void {
    if (!isDoublePress(replacedAt.current, event.timeStamp)) return;
    event.preventDefault();
    event.stopPropagation();
  }

  return (
    <div
      ref={boxRef}
      onKeyDownCapture={(event) => {
        if (event.key === 'Enter') dropEarlyPress(event);
      }}
      onClickCapture={dropEarlyPress}
      className={cn(
        'input-container relative flex flex-col overflow-clip',
        !structuredInput && 'justify-end',
        // The two share the window.
        !structuredInput &&
          requested?.state.type === 'permission_request' &&
          '[--composer-scroll-room:calc(50vh-13rem)]',
      )}
    >
      <UltrathinkGlow enabled={ultrathinkEnabled} />
      <AnimatePresence initial={false}>
        <CrossFade key={requestId ?? 'freeform'}>
          {structuredInput ? (
            <StructuredInputView {...structuredInput} unstyled />
          ) : (
            <>
              {requested && (
                <WaitingRequest
                  state={requested.state}
                  onResponse={requested.onResponse}
                  onOpen={() => setAsked({ id: requestedId, isWaiting: false })}
                />
              )}
              <FreeformInput {...composer} inputRef={inputRef} onBegunChange={setBegun} unstyled />
            </>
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
