/*
 * Gathers the facts by which the turn policy classifies a turn: the session's name and label, the
 * kinds of its context blocks and a few fields of its attachments. An empty value is turned into
 * undefined first and then dropped.
 */
import type { OstralContextBlock } from '@ostral/core/agent/context-block';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { pickDefined } from '@ostral/core/records/pick';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import type { TurnPolicyContext } from '@ostral/shared/agent/turn-policy/classification-input';
import type { SessionInstance } from '../session-instance';

/**
 * A field of an attachment that is not listed here does not reach the policy.
 */
const ATTACHMENT_FACTS = [
  'type',
  'mimeType',
  'name',
  'size',
  'originalSize',
  'wasResized',
  'conversionFailed',
] as const;

/** The facts about a turn by which the agent's turn policy classifies it. */
export function buildTurnPolicyContext(
  session: Pick<SessionInstance, 'name' | 'label'>,
  blocks: readonly OstralContextBlock[],
  turn: { storedAttachments?: StoredAttachment[]; attachments?: FileAttachment[] },
): TurnPolicyContext {
  // An empty stored list counts as none, since its length 0 is falsy, and gives way to the
  // caller's attachments.
  const attachments: Partial<StoredAttachment>[] = turn.storedAttachments?.length
    ? turn.storedAttachments
    : (turn.attachments ?? []);
  return withoutUndefined({
    sessionName: session.name || undefined,
    sessionLabel: session.label || undefined,
    modelContextKinds: blocks.length > 0 ? blocks.map(({ kind }) => kind) : undefined,
    attachments:
      attachments.length > 0
        ? attachments.map((attachment) => pickDefined(attachment, ATTACHMENT_FACTS))
        : undefined,
  });
}
