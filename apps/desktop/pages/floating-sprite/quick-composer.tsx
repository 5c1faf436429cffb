/*
 * Takes the prompt for a new task, typed or spoken. The draft lives in the sprite store, where a
 * transcript is written too, so it survives the panel being closed. The dictation's phase and
 * isStarting decide whether the field, the meter or the dots are drawn. Sending passes the trimmed
 * draft to the panel and does not clear it here.
 */
import { motion } from 'motion/react';
import { type KeyboardEvent, type SyntheticEvent, useEffect, useRef } from 'react';
import { BubbleComposerAction } from '../heartbeat/bubble/bubble-composer-action';
import {
  BubbleRecordingMeter,
  BubbleTranscribingIndicator,
  useDotsTick,
} from '../heartbeat/bubble/bubble-indicators';
import {
  BUBBLE_STATES,
  BUBBLE_SURFACE_STYLE,
  bubbleComposerVariants,
} from '../heartbeat/bubble/bubble-motion';
import { cn } from '../ui/cn';
import { closePanel, setDraft, useSpriteStore } from './sprite-store';
import { useBubbleDictation } from './use-bubble-dictation';
import { hitArea } from './use-hit-area-reports';

interface QuickComposerProps {
  isStarting: boolean;
  onSend(prompt: string): void;
  onError(message: string): void;
}

export function QuickComposer({ isStarting, onSend, onError }: QuickComposerProps) {
  const draft = useSpriteStore((state) => state.draft);
  const dictation = useBubbleDictation({ onTranscribed: setDraft, onError });
  // The tick is needed only while one of the two dotted indicators is on view.
  const tick = useDotsTick(isStarting || dictation.state === 'transcribing');
  const fieldRef = useRef<HTMLTextAreaElement>(null);
  const prompt = draft.trim();
  // This includes the dictation's "starting" phase, in which the field is still drawn but
  // disabled.
  const isBusy = isStarting || dictation.state !== 'idle';

  // While busy the field is disabled or gone, and so loses the focus. This runs at mounting and
  // each time the composer is free again, and puts the caret behind the last character, so that a
  // kept draft or a fresh transcript can be continued at once.
  useEffect(() => {
    const field = fieldRef.current;
    if (isBusy || !field) return;
    field.focus();
    field.selectionStart = field.value.length;
  }, [isBusy]);

  // Serves both the form's submit and the Enter key. The default is prevented even when nothing is
  // sent: a submit would load a page, and Enter would add a line to the field.
  function send(event: SyntheticEvent): void {
    event.preventDefault();
    if (prompt && !isBusy) onSend(prompt);
  }

  function handleKeyDown(event: KeyboardEvent): void {
    // While an input method is composing, Enter accepts its suggestion and Escape drops it;
    // neither is meant for the composer.
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter' && !event.shiftKey) send(event);
    if (event.key !== 'Escape') return;
    // Escape throws the text away. Closing the panel with the sprite keeps it.
    setDraft('');
    closePanel();
  }

  // The first match wins, and only the last case has a textarea, so fieldRef is null in the
  // others.
  function renderInput() {
    if (dictation.state === 'recording')
      return (
        <BubbleRecordingMeter levels={dictation.levelHistory} elapsedSeconds={dictation.elapsedSeconds} />
      );
    if (dictation.state === 'transcribing') return <BubbleTranscribingIndicator tick={tick} />;
    if (isStarting) return <BubbleTranscribingIndicator tick={tick} label="Starting" />;
    return (
      <textarea
        dir="auto"
        ref={fieldRef}
        aria-label="Task prompt"
        rows={1}
        value={draft}
        disabled={isBusy}
        placeholder={isBusy ? 'Starting…' : 'Tell Ostral what to do…'}
        className="field-sizing-content max-h-32 min-w-0 flex-1 select-text resize-none bg-transparent outline-none placeholder:text-muted-foreground"
        onChange={(event) => setDraft(event.target.value)}
      />
    );
  }

  return (
    <motion.form
      {...hitArea}
      {...BUBBLE_STATES}
      variants={bubbleComposerVariants}
      aria-label="Quick task composer"
      className={cn(
        BUBBLE_SURFACE_STYLE,
        // Half the height of one line: a pill that keeps its corners when the text grows.
        'pointer-events-auto flex min-h-10 shrink-0 items-center gap-2 rounded-[20px] py-1.5 pr-2 pl-4 shadow-none focus-within:border-foreground-30',
      )}
      onSubmit={send}
      onKeyDown={handleKeyDown}
    >
      {renderInput()}
      <BubbleComposerAction
        state={dictation.state}
        voiceSupported={dictation.supported}
        hasQuery={prompt !== ''}
        onMicClick={dictation.toggle}
        submitDisabled={isStarting}
      />
    </motion.form>
  );
}
