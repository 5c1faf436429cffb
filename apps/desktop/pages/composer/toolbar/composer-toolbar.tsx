/*
 * Lays out the row of controls under the message field: attachments, folder and label on one side,
 * dictation, stop, model, context usage and send on the other. It takes the composer's props as
 * one object and hands each control a selected part. Compact mode drops the first group. What is
 * waiting, running or selected lives outside, and the toolbar only derives from it what to show.
 */
import { pick, pickPresent } from '@ostral/core/records/pick';
import { DictationButton } from '../../dictation/dictation-button';
import { DictationMeter } from '../../dictation/dictation-meter';
import type { Dictation } from '../../dictation/use-dictation';
import { useIsOffered } from '../../stores/data/data-hooks';
import { cn } from '../../ui/cn';
import type { FreeformInputProps } from '../composer-props';
import { useEscapeInterrupt } from '../escape-interrupt';
import { ModelControl } from '../model/model-control';
import { WorkingDirectoryBadge } from '../working-directory/working-directory-badge';
import { AttachButton } from './attach-button';
import { ComposerLabelChip } from './composer-label-chip';
import { ContextUsageBadge } from './context-usage-badge';
import { EscapeInterruptHint } from './escape-interrupt-hint';
import { SendButton } from './send-button';
import { StopControls } from './stop-controls';

// The toolbar is drawn at every key. Its controls are memoised, so each is given only what it shows.
const FOLDER_PROPS = [
  'workingDirectory',
  'sessionFolderPath',
  'isEmptySession',
  'onWorkingDirectoryChange',
  'onSetDefaultFolder',
] as const;
/**
 * A new prop of the model control has to be listed here as well, or it does not reach the control
 * from the composer.
 */
const MODEL_PROPS = [
  'currentConnection',
  'connectionUnavailable',
  'connectionFixed',
  'onConnectionChange',
  'currentModel',
  'onModelChange',
  'effort',
  'onEffortChange',
  'contextWindowBeforeCompaction',
  'onContextWindowBeforeCompactionChange',
  'compactionSettingsOpenRequest',
  'imageModel',
  'onImageModelChange',
] as const;

interface ComposerToolbarProps {
  composer: FreeformInputProps;
  dictation: Dictation;
  attachmentCount: number;
  hasContent: boolean;
  onAttachClick: () => void;
}

export function ComposerToolbar({
  composer,
  dictation,
  attachmentCount,
  hasContent,
  onAttachClick,
}: ComposerToolbarProps) {
  // The defaults cover a composer that leaves these out: it counts as enabled, idle and not empty,
  // so the pills are drawn collapsed.
  const {
    compactMode,
    disabled = false,
    isProcessing = false,
    isEmptySession = false,
    onLabelSelect,
  } = composer;
  const offersDictation = useIsOffered('transcription');
  const { showEscapeOverlay } = useEscapeInterrupt();
  // An id that matches no label, or a missing list, gives undefined. The chip is then left out and
  // the narrow-width rule below is not applied.
  const label = composer.labels?.find(({ id }) => id === composer.currentLabel);
  const diagnostics = composer.contextStatus?.debugDiagnostics;

  // While the session is opening, inert takes the whole row out of reach of pointer, keyboard and
  // screen readers in one go. The relative position also matters: the escape hint is placed
  // absolutely and stretches over this element. The stop slot has a fixed width and stays empty
  // between turns, so the controls beside it do not shift when a turn starts or ends. Compaction
  // diagnostics go to the model control only once a compaction has happened; until then it gets
  // undefined, and changes in them cause it no redraw. Sending depends on content and the disabled
  // flag, not on a running turn.
  return (
    <div inert={composer.isOpening} className="@container relative flex items-center gap-1 p-2">
      <EscapeInterruptHint isVisible={isProcessing && showEscapeOverlay} />
      {!compactMode && (
        <div
          className={cn(
            'flex min-w-32 shrink-10 items-center gap-1',
            // Beside a label's chip, a narrow toolbar could show only the first letters of each control.
            label && '@max-xl:[&_[data-variant=expanded-empty]>span]:hidden',
          )}
        >
          <AttachButton
            count={attachmentCount}
            isEmptySession={isEmptySession}
            disabled={disabled}
            onClick={onAttachClick}
          />
          {composer.onWorkingDirectoryChange && <WorkingDirectoryBadge {...pick(composer, FOLDER_PROPS)} />}
          {label && (
            <ComposerLabelChip label={label} onRemove={onLabelSelect && (() => onLabelSelect(undefined))} />
          )}
        </div>
      )}
      <DictationMeter dictation={dictation} />
      <div className="flex min-w-0 items-center gap-1">
        {/* A place of their own, also between turns, so that a late press on "Stop" meets no other button. */}
        {(isProcessing || !isEmptySession) && (
          <div className="flex w-15 shrink-0 gap-1">
            {isProcessing && <StopControls onStop={composer.onStop} onBackground={composer.onBackground} />}
          </div>
        )}
        <ModelControl
          {...pickPresent(composer, MODEL_PROPS)}
          compactionDiagnostics={diagnostics?.lastCompactAt ? diagnostics : undefined}
        />
        <ContextUsageBadge compactMode={compactMode} contextStatus={composer.contextStatus} />
        {offersDictation && <DictationButton dictation={dictation} />}
        <SendButton disabled={disabled || !hasContent} />
      </div>
    </div>
  );
}
