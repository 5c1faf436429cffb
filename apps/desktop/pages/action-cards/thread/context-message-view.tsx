import type { ContextMessage } from '@ostral/action-cards-core/context-message';
import { Paperclip } from 'lucide-react';

type Attachment = NonNullable<ContextMessage['attachments']>[number];

const ATTACHMENT_NOUNS = new Map([
  ['img', 'Image'],
  ['image', 'Image'],
  ['video', 'Video'],
  ['audio', 'Audio'],
]);

function attachmentLabel({ filename, type, mimetype = '' }: Attachment): string {
  const [family = ''] = mimetype.split('/');
  return filename ?? ATTACHMENT_NOUNS.get(type) ?? ATTACHMENT_NOUNS.get(family) ?? 'Attachment';
}

export function senderLabel({ fromSelf, senderName, senderId }: ContextMessage): string {
  return fromSelf ? 'You' : senderName || senderId || 'Unknown';
}

/** With its day and year, as a draft can wait overnight, and the mail that it answers be of long ago. */
function timeLabel(timestamp: string): string {
  const time = new Date(timestamp);
  if (Number.isNaN(time.getTime())) return '';
  return time.toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' });
}

/** Messages have no ids, and two may share a sender and a time, so the place in the list is part of the key. */
export function contextMessageKey(
  { timestamp, senderId, senderName }: ContextMessage,
  index: number,
): string {
  return `${timestamp}:${senderId ?? senderName ?? 'unknown'}:${index}`;
}

/** The sender, time, text and files of one message. */
export function ContextMessageView({ message }: { message: ContextMessage }) {
  const time = timeLabel(message.timestamp);
  const chips = (message.attachments ?? []).map((attachment, index) => ({
    key: index,
    label: attachmentLabel(attachment),
  }));
  return (
    <div className="min-w-0">
      <div className="flex items-baseline justify-between gap-3 text-xs">
        <span className="truncate font-medium">{senderLabel(message)}</span>
        {time && <span className="shrink-0 text-2xs text-muted-foreground">{time}</span>}
      </div>
      <p dir="auto" className="wrap-anywhere mt-0.5 whitespace-pre-wrap">
        {message.body}
      </p>
      {chips.length > 0 && (
        <ul className="mt-1.5 flex flex-wrap gap-1">
          {chips.map(({ key, label }) => (
            <li
              key={key}
              className="flex items-center gap-1 rounded-full bg-foreground/5 px-2 py-0.5 text-2xs text-muted-foreground"
            >
              <Paperclip className="size-3 shrink-0" />
              <span className="max-w-48 truncate">{label}</span>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
