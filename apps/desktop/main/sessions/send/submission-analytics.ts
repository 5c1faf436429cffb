/*
 * Reports a submitted message to analytics as ids, counts and sizes, with the text's length
 * reduced to a bucket. The same attachment check decides both the warning in the log and the
 * degraded flag in the event, so the two agree.
 */
import {
  shouldInlineAttachments,
  totalInlineAttachmentBase64Chars,
} from '@ostral/shared/agent/dispatch/inline-attachments';
import { messageLengthBucket } from '../../analytics/classifiers';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import type { SessionTurnRequest } from '../turn/turn-request';

export function trackMessageSubmitted(
  { services, log }: SessionContext,
  session: SessionInstance,
  turn: SessionTurnRequest,
): void {
  const inlineBase64Chars = totalInlineAttachmentBase64Chars(turn.attachments);
  const isDegraded = !shouldInlineAttachments(turn.attachments);
  if (isDegraded)
    log.warn(
      `Attachments of ${inlineBase64Chars} base64 characters are too large to go inline; sending their paths`,
    );
  // `||` lets an empty stored list fall through to the turn's own: none stored and two attached
  // counts 2, and neither list counts 0.
  services.trackEvent('desktop_chat_message_submitted', {
    session_id: session.id,
    workspace_id: session.workspace.id,
    attachments_count: turn.storedAttachments?.length || (turn.attachments?.length ?? 0),
    badges_count: turn.userBadges.length,
    ultrathink_enabled: session.effort === 'max',
    message_length_bucket: messageLengthBucket(turn.message.length),
    inline_payload_degraded: isDegraded,
    inline_base64_chars: inlineBase64Chars,
  });
}
