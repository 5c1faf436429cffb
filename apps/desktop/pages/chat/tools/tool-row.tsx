import { truncate } from '@ostral/core/text/truncate';
import { parseBackgroundTaskReceiptText } from '@ostral/core/transcript/background-task-receipt';
import { toolErrorText, toolResultText } from '@ostral/core/transcript/tool-result-text';
import { ArrowUpRight } from 'lucide-react';
import { StatusBadge } from '../../ui/status-badge';
import { WithTooltip } from '../../ui/tooltip';
import type { ToolRowItem } from '../transcript/render-item';
import type { TranscriptHandlers } from '../transcript/transcript-handlers';
import { TodoListCard } from './todo-list-card';
import { toolDetailTarget, toolRowName } from './tool-row-text';
import { ToolStatusIcon } from './tool-status-icon';
import { toolCallSubject } from './tool-subject';

/**
 * In characters. Keeps a long error from filling the screen; the detail target still carries the
 * full text.
 */
const MAX_TOOLTIP_LENGTH = 600;
/**
 * Shared by the button and the plain box, so a row keeps its height when its result arrives and it
 * becomes clickable. The group's scroll box counts on that height.
 */
const LINE = 'flex h-6 min-w-0 items-center gap-2';

/**
 * Returns a fragment, as its parts are laid out by the flex line of whichever element `ToolRow`
 * wraps around it.
 */
function ToolRowContent({ row }: { row: ToolRowItem }) {
  const { status, toolName, toolInput, toolDisplayMeta, result } = row;
  const subject = toolCallSubject(toolName, toolInput);
  const error = toolErrorText(result);
  // Only a backgrounded call has its result read as a receipt. For other states this is false,
  // which React draws as nothing, so ordinary output that happens to resemble a receipt is not
  // shown as one.
  const receipt = status === 'backgrounded' && parseBackgroundTaskReceiptText(toolResultText(result));
  return (
    <>
      <ToolStatusIcon status={status} toolName={toolName} customIcon={toolDisplayMeta?.iconDataUrl} />
      <span className="shrink-0 text-foreground/80">{toolRowName(row)}</span>
      {subject && (
        <span className="truncate transition-colors group-hover/row:text-foreground/80">{subject}</span>
      )}
      {error && (
        <WithTooltip
          side="top"
          content={
            <span className="wrap-anywhere block max-w-100 whitespace-pre-wrap text-2xs">
              {truncate(error, MAX_TOOLTIP_LENGTH)}
            </span>
          }
        >
          <StatusBadge variant="error" size="sm">
            Error
          </StatusBadge>
        </WithTooltip>
      )}
      {receipt && (
        <span className="max-w-75 shrink-0 truncate">
          · <span className="text-accent-text">{`${receipt.displayLabel}: ${receipt.id}`}</span>
        </span>
      )}
    </>
  );
}

export function ToolRow({
  row,
  onOpenToolDetails,
}: { row: ToolRowItem } & Pick<TranscriptHandlers, 'onOpenToolDetails'>) {
  // Undefined without a result or a handler, and that alone decides which branch below is drawn.
  // The target is built on the click, not on each render.
  const open = row.result && onOpenToolDetails && (() => onOpenToolDetails(toolDetailTarget(row)));
  return (
    <li data-source-call-id={row.sourceCallId} data-status={row.status}>
      {open ? (
        <div className="group/row flex items-center gap-1">
          <button type="button" className={`${LINE} focus-ring rounded-md`} onClick={open}>
            <ToolRowContent row={row} />
          </button>
          <button
            type="button"
            aria-label="Open details"
            // The row itself is the keyboard's way in.
            tabIndex={-1}
            className="shrink-0 rounded-sm p-0.5 opacity-0 transition-opacity hover:bg-foreground/6 group-hover/row:opacity-100"
            onClick={open}
          >
            <ArrowUpRight className="size-3.5" />
          </button>
        </div>
      ) : (
        <div className={LINE}>
          <ToolRowContent row={row} />
        </div>
      )}
      {row.toolName === 'TodoWrite' && row.toolInput && <TodoListCard input={row.toolInput} />}
    </li>
  );
}
