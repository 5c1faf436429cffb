/*
 * Shows the agent's suggestions as buttons above a field for a request in the user's own words,
 * typed or dictated. The text is a draft in the session store, under an id made from the
 * workspace, so it outlives the panel; typing and dictation both write the draft, and the field
 * shows what comes back. The dictation's `phase` decides what the form displays and whether it may
 * submit. Picked suggestions and submitted text go to the parent through callbacks.
 */
import type { BulkSuggestion } from '@ostral/core/tasks/bulk-suggestion';
import { type SyntheticEvent, useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import { useComposerSettings } from '../../composer/state/use-composer-settings';
import { useIsSendKey } from '../../composer/state/use-is-send-key';
import { insertDictatedText } from '../../dictation/insert-dictated-text';
import { isDictationSupported } from '../../dictation/microphone';
import { useDictation } from '../../dictation/use-dictation';
import { BubbleComposerAction } from '../../heartbeat/bubble/bubble-composer-action';
import {
  BubbleRecordingMeter,
  BubbleThinkingIndicator,
  BubbleTranscribingIndicator,
  useDotsTick,
} from '../../heartbeat/bubble/bubble-indicators';
import { useIsOffered } from '../../stores/data/data-hooks';
import { useSessionStore } from '../../stores/session/session-state';
import { sessionStore } from '../../stores/session/session-store';
import { useFocusWhen } from '../../ui/use-focus-when';
import { requestDraftId } from './ask-agent';
import { planIcon } from './op-wording';

const SURFACE = 'rounded-2xl bg-popover-solid shadow-medium';

interface AskFormProps {
  workspaceId: string;
  onQuery: (text: string) => void;
}

function AskForm({ workspaceId, onQuery }: AskFormProps) {
  const draftId = requestDraftId(workspaceId);
  // Without a draft the text is an empty string, not undefined, which keeps the textarea
  // controlled.
  const text = useSessionStore(({ drafts }) => drafts.get(draftId)?.input ?? '');
  const field = useRef<HTMLTextAreaElement>(null);
  const settings = useComposerSettings(workspaceId);
  const isSendKey = useIsSendKey();
  const offersDictation = useIsOffered('transcription');
  // `onTranscript` hands over a function, so the words join the text as it is when they arrive,
  // not as it was when recording began. They go in at the caret, or at the end if the field is not
  // mounted, and when the insertion yields nothing the typed text stays.
  const dictation = useDictation({
    isEnabled: offersDictation,
    shortcut: settings.dictationShortcut,
    isGatewayConfigured: settings.dictationGatewayConfigured,
    workspaceId,
    onStart: () => field.current?.focus(),
    // The shortcut starts it beside what was typed.
    onTranscript: (words) =>
      sessionStore.changeInput(
        draftId,
        (typed) =>
          insertDictatedText(typed, words, field.current?.selectionStart ?? typed.length)?.text ?? typed,
      ),
  });
  const { phase, reading } = useStore(dictation.store);
  const tick = useDotsTick(phase === 'transcribing');
  const query = text.trim();
  // The field is hidden while recording and transcribing and cannot keep the focus then, so it
  // takes the focus again once the phase is idle.
  useFocusWhen(field, phase === 'idle');
  // The user goes on behind the text, also by voice.
  useEffect(() => {
    // Runs on mount only, for a draft that is already there: with 12 characters the caret goes to
    // 12. Run later, it would pull the caret away from where the user is editing.
    const end = field.current?.value.length ?? 0;
    field.current?.setSelectionRange(end, end);
  }, []);

  function submit(event: SyntheticEvent): void {
    // Serves both the form's submit and the send key. Without it the form would load a page, or
    // the key would also type into the field.
    event.preventDefault();
    // Spaces alone trim to nothing and are not sent. The draft is not cleared here, so the text is
    // still there if the request fails.
    if (phase !== 'idle' || !query) return;
    onQuery(query);
  }

  return (
    <form
      className={`${SURFACE} flex min-h-9 w-full items-center gap-1.5 py-1.5 pr-1.5 pl-3`}
      onSubmit={submit}
    >
      {phase === 'recording' && <BubbleRecordingMeter {...reading} />}
      {phase === 'transcribing' && <BubbleTranscribingIndicator tick={tick} />}
      <textarea
        dir="auto"
        ref={field}
        rows={1}
        value={text}
        hidden={phase === 'recording' || phase === 'transcribing'}
        readOnly={phase === 'starting'}
        aria-label="Ask the agent"
        placeholder={phase === 'starting' ? 'Starting…' : 'Ask the agent…'}
        className="field-sizing-content max-h-32 min-w-0 flex-1 resize-none outline-none placeholder:text-muted-foreground"
        onChange={(event) => sessionStore.setInput(draftId, event.target.value)}
        onKeyDown={(event) => isSendKey(event) && submit(event)}
      />
      <BubbleComposerAction
        state={phase}
        voiceSupported={offersDictation && isDictationSupported()}
        hasQuery={query !== ''}
        onMicClick={dictation.toggle}
      />
    </form>
  );
}

interface AgentMenuPanelProps extends AskFormProps {
  suggestions: readonly BulkSuggestion[];
  isLoading: boolean;
  onPickSuggestion: (suggestion: BulkSuggestion) => void;
}

/**
 * The props not named here are those of `AskForm`, and pass through to it unchanged.
 */
export function AgentMenuPanel({ suggestions, isLoading, onPickSuggestion, ...form }: AgentMenuPanelProps) {
  // Suggestions that are already on screen stay during a reload, without the indicator.
  const isThinking = isLoading && suggestions.length === 0;
  const tick = useDotsTick(isThinking);
  return (
    <div className="flex flex-col items-end gap-1.5">
      {isThinking && <BubbleThinkingIndicator tick={tick} />}
      {suggestions.map((suggestion) => {
        const Icon = planIcon(suggestion.ops);
        return (
          <button
            key={suggestion.title}
            type="button"
            title={suggestion.detail}
            className={`${SURFACE} focus-ring flex animate-fade-in gap-2 px-3 py-1.5 text-left transition-colors hover:bg-foreground-5`}
            onClick={() => onPickSuggestion(suggestion)}
          >
            <Icon className="mt-0.5 size-3.5 shrink-0 text-muted-foreground" />
            {suggestion.title}
          </button>
        );
      })}
      <AskForm {...form} />
    </div>
  );
}
