/*
 * Renders an agent notice as a system row whose icon and colour follow its level. A retry button
 * joins the message if the notice lists a retry action and is also the entry that the transcript
 * context marks as retryable.
 */
import { CircleAlert, Info, RotateCcw, TriangleAlert } from 'lucide-react';
import { useTranscriptSlotContext } from '../transcript/transcript-slot-context';
import { SystemRow, type SystemRowProps } from './system-row';

/**
 * The look for 'info' and for any level without an entry in the map below, so a new level still
 * renders.
 */
const INFO_LOOK = { icon: <Info /> };
const LEVEL_LOOKS = new Map([
  ['warning', { icon: <TriangleAlert />, className: 'text-info-text' }],
  ['error', { icon: <CircleAlert />, className: 'text-destructive-text' }],
]);

export function AgentNoticeCard({ entry }: SystemRowProps<'ostral_notice'>) {
  const { retryableUuid, onRetryLastMessage } = useTranscriptSlotContext();
  const { level = 'info', message, actions } = entry;
  // Unlike on the error card, no default stands in here: a notice without this action gets no
  // button.
  const retry = actions?.find(({ action }) => action === 'retry');
  return (
    <SystemRow subtype={entry.subtype} data-level={level} {...(LEVEL_LOOKS.get(level) ?? INFO_LOOK)}>
      <div className="flex min-w-0 flex-wrap gap-x-3">
        <span className="wrap-anywhere">{message}</span>
        {retry && entry.uuid === retryableUuid && (
          <button
            type="button"
            className="focus-ring inline-flex items-center gap-1 rounded-sm font-medium transition-colors hover:text-foreground"
            onClick={onRetryLastMessage}
          >
            <RotateCcw className="size-3" />
            {retry.label}
          </button>
        )}
      </div>
    </SystemRow>
  );
}
