/*
 * Lays out what belongs under a transcript: the floating cards, the rails, the notice on long
 * chats and the input in its dock. Pending user action requests split in two: the first durable
 * one becomes a chip above the dock, the first other one turns the input into a structured one.
 * Two measured wrappers tell the owner their heights separately. A counter held here lets the
 * notice, which stands outside the input, open a setting inside it.
 */
import { isDurablePendingUserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import { useEffect, useMemo, useState } from 'react';
import type { ClientSession } from '../stores/session/reducer/client-session';
import { errorBoundaryReporter } from '../telemetry/error-reporter';
import { SectionErrorBoundary } from '../ui/section-error-boundary';
import { useElementSize } from '../ui/use-element-size';
import { useLatest } from '../ui/use-latest';
import type { ChatInputZoneProps } from './chat-input-zone-props';
import type { ContextStatus } from './composer-props';
import { ComposerDock } from './dock/composer-dock';
import { ComposerRails } from './dock/composer-rails';
import { LongChatContextNotice } from './dock/long-chat-context-notice';
import { InputContainer } from './input-container';
import { toStructuredInputState } from './structured/structured-input';
import { buildStructuredInputHandlers } from './structured/submit-user-action-response';
import { TaskRequestChip } from './structured/task-request-chip';
import { UltrathinkRow } from './ultrathink';

const BOUNDARY_ID = 'chat-display-input';

/**
 * The status is cut down to a boolean before the memo, so a status change that does not touch
 * compacting keeps the same object. The maximum needs no dependency of its own, because it is read
 * out of the diagnostics.
 */
function useContextStatus({
  runtime: { currentStatus, debugDiagnostics },
  tokenUsage,
}: ClientSession): ContextStatus {
  const isCompacting = currentStatus?.status === 'compacting';
  const inputTokens = tokenUsage?.inputTokens;
  return useMemo(
    () => ({
      isCompacting,
      inputTokens,
      contextMaxTokens: debugDiagnostics?.usage?.contextMaxTokens,
      debugDiagnostics,
    }),
    [isCompacting, inputTokens, debugDiagnostics],
  );
}

/**
 * The callback is read through a ref and stays out of the dependencies, so an owner that passes a
 * new function on each render does not set off a report; only a changed height does.
 */
function useReportedHeight(onChange: ((height: number) => void) | undefined) {
  const [ref, { height }] = useElementSize();
  const report = useLatest(onChange);
  useEffect(() => {
    // Null means that nothing is measured yet. A height of 0 is reported, so the owner learns that
    // a layer has become empty.
    if (height !== null) report.current?.(height);
  }, [height, report]);
  return ref;
}

/** Everything of a chat below its transcript. */
export function ChatInputZone({
  session,
  textareaRef,
  onUltrathinkChange,
  onLabelChange,
  onComposerHeightChange,
  onFloatingHeightChange,
  actionCardTray,
  ...props
}: ChatInputZoneProps) {
  const { compactMode, disabled, onSubmit } = props;
  const isProcessing = session.runtime.sessionState !== 'idle';
  const contextStatus = useContextStatus(session);
  // A count and not a flag, because a second press has to be a new value too: 0, then 1, then 2.
  const [compactionSettingsOpenRequest, setCompactionSettingsOpenRequest] = useState(0);

  const measuredRef = useReportedHeight(onComposerHeightChange);
  const floatingRef = useReportedHeight(onFloatingHeightChange);

  // A task's request outlives the turn, so it is answered in a chip and leaves the input usable.
  const taskRequest = session.pendingUserActionRequests.find(isDurablePendingUserActionRequest);
  // Only the first match is shown. Further requests have their turn once it has left the list.
  const request = session.pendingUserActionRequests.find((open) => !isDurablePendingUserActionRequest(open));
  const structuredInput = request && {
    state: toStructuredInputState(request),
    ...buildStructuredInputHandlers(session.id, request, props),
  };

  // The wrapper is rendered even with nothing in it, so there is still an element to measure when
  // the last card goes and the height drops to 0. The chip is keyed by its request, so the next
  // request starts with fresh state.
  const floating = (
    <div ref={floatingRef} className="flex flex-col items-stretch gap-2">
      {actionCardTray}
      {taskRequest && (
        <TaskRequestChip
          key={taskRequest.requestId}
          request={taskRequest}
          {...buildStructuredInputHandlers(session.id, taskRequest, props)}
        />
      )}
    </div>
  );
  // Clearing the goal takes the same path as a typed message, with the command as its text and a
  // priority of "now".
  const rails = !compactMode && (
    <ComposerRails
      session={session}
      clearDisabled={disabled}
      onClearGoal={() => onSubmit?.('/goal clear', undefined, undefined, { priority: 'now' })}
    />
  );

  // The measured element holds the notice and the dock with its rails, but not the Ultrathink row,
  // whose height is therefore not reported. The dock is keyed by session, so local state inside it
  // does not carry over to another chat. The owner's props are spread first on the input, so the
  // values worked out here win.
  return (
    <div className="mx-auto mt-1 w-full max-w-210 px-4 pb-4">
      <SectionErrorBoundary
        boundaryId={BOUNDARY_ID}
        title="Composer ran into a problem"
        description="Retry the input area to keep working in this session without reloading the whole app."
        resetKeys={[session.id, compactMode, structuredInput?.state.type]}
        onError={errorBoundaryReporter(BOUNDARY_ID)}
      >
        {!compactMode && props.ultrathinkEnabled && (
          <UltrathinkRow onRemove={() => onUltrathinkChange?.(false)} />
        )}
        <div ref={measuredRef} className="relative z-local">
          {!compactMode && !isProcessing && !disabled && (
            <LongChatContextNotice
              sessionId={session.id}
              entries={session.entries}
              compactionCount={session.compactionCount}
              modelId={props.currentModel}
              contextWindowBeforeCompaction={props.contextWindowBeforeCompaction}
              onChangeCompactionSetting={() => setCompactionSettingsOpenRequest((count) => count + 1)}
            />
          )}
          <ComposerDock key={session.id} actionCardSlot={floating} railSlot={rails}>
            <InputContainer
              {...props}
              structuredInput={structuredInput}
              inputRef={textareaRef}
              sessionId={session.id}
              isProcessing={isProcessing}
              isEmptySession={session.entries.length === 0}
              placeholder={props.placeholder ?? (isProcessing ? 'Ask for follow-up changes' : undefined)}
              currentLabel={session.label}
              onLabelSelect={onLabelChange}
              currentConnection={session.llmConnection}
              contextStatus={contextStatus}
              compactionSettingsOpenRequest={compactionSettingsOpenRequest}
            />
          </ComposerDock>
        </div>
      </SectionErrorBoundary>
    </div>
  );
}
