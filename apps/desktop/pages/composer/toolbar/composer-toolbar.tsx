import { Paperclip } from 'lucide-react';
import { DictationButton } from '../../dictation/dictation-button';
import { DictationMeter } from '../../dictation/dictation-meter';
import type { Dictation } from '../../dictation/use-dictation';
import { cn } from '../../ui/cn';
import type { FreeformInputProps } from '../composer-props';
import { useEscapeInterrupt } from '../escape-interrupt';
import { ModelControl } from '../model/model-control';
import { WorkingDirectoryBadge } from '../working-directory/working-directory-badge';
import { ComposerLabelChip } from './composer-label-chip';
import { ComposerPill, pillVariant } from './composer-pill';
import { ContextUsageBadge } from './context-usage-badge';
import { EscapeInterruptHint } from './escape-interrupt-hint';
import { SendStopControls } from './send-stop-controls';

interface ComposerToolbarProps {
  composer: FreeformInputProps;
  dictation: Dictation;
  attachmentCount: number;
  hasContent: boolean;
  onAttachClick: () => void;
}

function attachLabel(count: number): string {
  if (count === 0) return 'Attach Files';
  return count === 1 ? '1 file' : `${count} files`;
}

export function ComposerToolbar({
  composer,
  dictation,
  attachmentCount,
  hasContent,
  onAttachClick,
}: ComposerToolbarProps) {
  const {
    compactMode,
    disabled = false,
    isProcessing = false,
    isEmptySession = false,
    onLabelSelect,
  } = composer;
  const { showEscapeOverlay } = useEscapeInterrupt();
  const label = composer.labels?.find(({ id }) => id === composer.currentLabel);

  return (
    <div className="@container relative flex items-center gap-1 p-2">
      <EscapeInterruptHint isVisible={isProcessing && showEscapeOverlay} />
      {!compactMode && (
        <div
          className={cn(
            'flex min-w-32 shrink-10 items-center gap-1',
            // Beside a label's chip, a narrow toolbar could show only the first letters of each control.
            label && '@max-xl:[&_[data-variant=expanded-empty]>span]:hidden',
          )}
        >
          <ComposerPill
            data-testid="attach-button"
            icon={<Paperclip className="size-4" />}
            label={attachLabel(attachmentCount)}
            variant={pillVariant(isEmptySession, attachmentCount > 0)}
            tooltip="Attach files"
            disabled={disabled}
            onClick={onAttachClick}
          />
          {composer.onWorkingDirectoryChange && <WorkingDirectoryBadge {...composer} />}
          {label && (
            <ComposerLabelChip label={label} onRemove={onLabelSelect && (() => onLabelSelect(undefined))} />
          )}
        </div>
      )}
      <DictationMeter dictation={dictation} />
      <div className="flex min-w-0 items-center gap-1">
        <ModelControl {...composer} />
        <ContextUsageBadge compactMode={compactMode} contextStatus={composer.contextStatus} />
        <DictationButton dictation={dictation} />
        <SendStopControls
          isProcessing={isProcessing}
          hasContent={hasContent}
          disabled={disabled || Boolean(composer.disableSend)}
          onStop={composer.onStop}
          onBackground={composer.onBackground}
        />
      </div>
    </div>
  );
}
