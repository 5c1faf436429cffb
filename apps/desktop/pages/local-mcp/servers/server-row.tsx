/*
 * Draws one server of the list: a summary that is always visible and, while expanded, the detail
 * below it. The status that the row model has settled on goes through the functions of
 * `row-status`, so that pill, message and hint agree with each other. The row holds no state;
 * whether it is open is decided by its parent, which `onToggle` asks for a change.
 */
import { ChevronRight } from 'lucide-react';
import { cn } from '../../ui/cn';
import { ColorPill } from '../../ui/color-pill';
import { IconButton } from '../../ui/icon-button';
import { Spinner } from '../../ui/spinner';
import { Mono } from '../facts';
import { SCOPE_LABELS } from '../scope-labels';
import { TRANSPORT_LABELS, TransportIcon } from '../transport';
import { RepairButton } from './repair-button';
import {
  localMcpStatusHint,
  localMcpStatusLabel,
  localMcpStatusMessage,
  localMcpStatusTone,
} from './row-status';
import type { ServerRowProps } from './server-actions';
import { LocalMcpServerDetail } from './server-detail';

/**
 * The detail is mounted only while `expanded` is true, so any state inside it starts anew when the
 * row is opened again.
 */
export function LocalMcpServerRow({
  row,
  actions,
  expanded,
  onToggle,
}: ServerRowProps & { expanded: boolean; onToggle: () => void }) {
  const { server, displayed, checking, editTools } = row;
  // The default tone also makes the pill transparent, so disabled, overridden and unchecked
  // servers stand back behind those with a result.
  const tone = localMcpStatusTone(displayed);
  // Undefined for a connected server without refused tools and for the quiet states; the paragraph
  // is then left out.
  const hint = localMcpStatusHint(displayed);
  // Only a known, empty list of edit tools reads "Read only". If `editTools` is undefined, the
  // comparison is false and the pill says "Edits on". The server's own `editToolsDisabled` goes
  // before both and shows "Edits off".
  const editPolicy = editTools?.length === 0 ? 'Read only' : 'Edits on';
  return (
    <article aria-label={server.key}>
      <div className="flex items-start gap-3 px-4 py-3">
        <TransportIcon
          transport={server.transport}
          className="mt-0.5 size-4 shrink-0 text-muted-foreground"
        />
        <div className="flex min-w-0 flex-1 flex-col gap-0.5">
          <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
            <span className="truncate font-medium">{server.key}</span>
            <span className="text-muted-foreground text-xs">
              {SCOPE_LABELS[server.scope]} / {TRANSPORT_LABELS[server.transport]}
            </span>
            <ColorPill
              color={tone}
              icon={checking && <Spinner />}
              className={cn(tone === 'default' && 'bg-transparent text-muted-foreground')}
            >
              {localMcpStatusLabel(displayed, server)}
            </ColorPill>
            <ColorPill color={server.editToolsDisabled ? 'accent' : 'default'}>
              {server.editToolsDisabled ? 'Edits off' : editPolicy}
            </ColorPill>
          </div>
          <p className="wrap-anywhere mt-0.5 line-clamp-3 text-xs">
            {localMcpStatusMessage(displayed, server)}
          </p>
          {hint && <p className="text-muted-foreground text-xs">{hint}</p>}
          <Mono className="truncate" title={server.preview}>
            {server.preview}
          </Mono>
          {server.overriddenBy && (
            <p className="text-muted-foreground text-xs">
              Active override: <Mono>{server.overriddenBy.path}</Mono>
            </p>
          )}
        </div>
        <div className="flex shrink-0 items-center gap-1">
          <RepairButton row={row} actions={actions} />
          <IconButton
            label={`${expanded ? 'Collapse' : 'Expand'} ${server.key}`}
            aria-expanded={expanded}
            onClick={onToggle}
          >
            <ChevronRight className={cn('transition-transform', expanded && 'rotate-90')} />
          </IconButton>
        </div>
      </div>
      {expanded && <LocalMcpServerDetail row={row} actions={actions} />}
    </article>
  );
}
