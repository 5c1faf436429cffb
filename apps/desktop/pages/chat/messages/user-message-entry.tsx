/*
 * Prepares a user entry for its bubble: joins its text blocks into one content, takes attachments,
 * badges and routing from the entry's `ostral` data, and passes images and documents as children.
 * The entry's timestamp is provided to all that is drawn within.
 */
import { isRecord } from '@ostral/core/json/is-record';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import type { ContentBlock } from '@ostral/core/transcript/content-block';
import type { UserEntry } from '@ostral/core/transcript/session-entry';
import { FileText, Image } from 'lucide-react';
import { WrittenAtContext } from '../../rich-content/written-at';
import { useIsOffered } from '../../stores/data/data-hooks';
import { StatusBadge } from '../../ui/status-badge';
import type { LinkHandlers } from '../transcript/transcript-handlers';
import { UserMessageBubble } from './user-message-bubble';

/**
 * An image with inline data is drawn as a picture. Documents, and images whose source holds no
 * data, become a badge with their title.
 */
function UserContentBlock({ block }: { block: ContentBlock }) {
  if (block.type !== 'image' && block.type !== 'document') return null;
  // A source that is not a record gives no data, so the block falls through to the badge instead
  // of throwing.
  const { data, media_type: mediaType } = isRecord(block.source) ? block.source : {};
  if (block.type === 'image' && data) {
    return (
      <img
        src={`data:${mediaType};base64,${data}`}
        alt="Attached"
        className="max-h-60 rounded-lg shadow-minimal"
      />
    );
  }
  const fallbackName = block.type === 'image' ? 'Image' : 'Document';
  return (
    <StatusBadge variant="filename" className="mr-1">
      {block.type === 'image' ? <Image /> : <FileText />}
      <span className="max-w-40 truncate">{trimmedText(block.title) ?? fallbackName}</span>
    </StatusBadge>
  );
}

export function UserMessageEntry({
  entry,
  blocks,
  onOpenUrl,
  onOpenFile,
}: LinkHandlers & { entry: UserEntry; blocks: ContentBlock[] }) {
  // An entry without `ostral` data leaves all three undefined, and the bubble then takes empty
  // lists.
  const { attachments, badges, modelRouting: routing } = entry.ostral ?? {};
  // Where no message can be routed, a note about it is no news.
  const modelRouting = useIsOffered('modelRouting') ? routing : undefined;
  // The badges are laid over this joined text, so the line break between two blocks counts in
  // their offsets: after "a", a second block starts at 2.
  const content = blocks.flatMap((block) => (block.type === 'text' ? block.text : [])).join('\n');
  // Where the attachments are known, their tiles stand for these blocks.
  const media = attachments?.length
    ? []
    : blocks.filter(({ type }) => type === 'image' || type === 'document');
  return (
    <WrittenAtContext value={entry.timestamp}>
      <UserMessageBubble {...{ content, attachments, badges, modelRouting, onOpenUrl, onOpenFile }}>
        {media.length > 0 &&
          media.map((block) => <UserContentBlock key={blocks.indexOf(block)} block={block} />)}
      </UserMessageBubble>
    </WrittenAtContext>
  );
}
