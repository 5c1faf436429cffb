/*
 * Draws a user's message as a column at the right: attachment tiles, chips for standalone badges,
 * the bubble with media and text, and a note on model routing. The content is first cut at its
 * badges, which decides what becomes a chip and what stays in the text. Each part is left out when
 * it has nothing to show.
 */
import type { OstralUserPresentation } from '@ostral/core/transcript/user-presentation';
import { Route } from 'lucide-react';
import type { ReactNode } from 'react';
import { MarkdownRenderer } from '../../rich-content/markdown/markdown-renderer';
import { workflowProposalBadges } from '../cards/workflows/workflow-pick-message';
import type { LinkHandlers } from '../transcript/transcript-handlers';
import { AttachmentTile } from './attachment-tile';
import { MentionBadge, StandaloneBadgeChip } from './mention-badge';
import { type MessagePiece, splitUserMessage } from './message-pieces';
import { modelRoutingLabel, modelRoutingTooltip } from './model-routing-text';

const CHIP_ROW = 'flex max-w-4/5 flex-wrap justify-end gap-2';

function UserMessageText({ pieces, onOpenUrl, onOpenFile }: LinkHandlers & { pieces: MessagePiece[] }) {
  // A single badge makes the whole message plain text with its line breaks kept, so markdown in it
  // is shown as typed.
  if (pieces.some(({ badge }) => badge)) {
    return (
      <p className="whitespace-pre-wrap leading-relaxed">
        {pieces.map(({ start, text, badge }) =>
          badge ? <MentionBadge key={start} badge={badge} onFileClick={onOpenFile} /> : text,
        )}
      </p>
    );
  }
  // There can be several pieces even without a badge, since a context badge is cut out of the
  // text. "A", a context block and "B" are joined to "AB" here.
  return (
    <MarkdownRenderer
      writtenIn="composer"
      className="[&_a]:underline [&_p]:whitespace-pre-wrap"
      onUrlClick={onOpenUrl}
      onFileClick={onOpenFile}
    >
      {pieces.map(({ text }) => text).join('')}
    </MarkdownRenderer>
  );
}

interface UserMessageBubbleProps extends Omit<OstralUserPresentation, 'internal'>, LinkHandlers {
  /**
   * The offsets of the badges count in this string, so it must not be trimmed or changed before it
   * is cut.
   */
  content: string;
  /** Images and documents, which share the bubble with the text. */
  children?: ReactNode;
}

/**
 * An attachment is opened by its `ref`, or by its stored path where it has none.
 */
export function UserMessageBubble({
  content,
  attachments = [],
  badges = [],
  modelRouting,
  children,
  ...links
}: UserMessageBubbleProps) {
  // The two lists need no order between them, as the split sorts by start. Where two badges cover
  // the same text, the first in this array wins, so the given ones go before those found in the
  // content.
  const { standalone, pieces } = splitUserMessage(content, [...badges, ...workflowProposalBadges(content)]);
  // Blank pieces do not count. A message that is only a context block shows its chip and no
  // bubble, unless there are children.
  const hasText = pieces.some(({ text }) => text.trim());
  return (
    <article aria-label="You" data-entry-type="user" className="mt-6 mb-2 flex flex-col items-end gap-2">
      {attachments.length > 0 && (
        <div className={CHIP_ROW}>
          {attachments.map((attachment) => (
            <AttachmentTile
              key={attachment.id}
              attachment={attachment}
              onOpen={() => links.onOpenFile?.(attachment.ref ?? attachment.storedPath)}
            />
          ))}
        </div>
      )}
      {standalone.length > 0 && (
        <div className={CHIP_ROW}>
          {standalone.map((badge) => (
            <StandaloneBadgeChip key={`${badge.start}-${badge.end}`} badge={badge} />
          ))}
        </div>
      )}
      {(hasText || children) && (
        <div
          dir="auto"
          className="wrap-anywhere max-w-4/5 select-text space-y-2 rounded-2xl bg-foreground/5 px-4 py-2.5 text-base"
        >
          {children}
          {hasText && <UserMessageText pieces={pieces} {...links} />}
        </div>
      )}
      {modelRouting && (
        <span
          data-model-routing-badge={modelRouting.provider}
          data-search-exclude="true"
          title={modelRoutingTooltip(modelRouting)}
          className="-mt-1 inline-flex h-6 max-w-4/5 select-none items-center gap-1 px-1 text-2xs text-muted-foreground"
        >
          <Route className="size-3 shrink-0" />
          <span className="truncate">{modelRoutingLabel(modelRouting)}</span>
        </span>
      )}
    </article>
  );
}
