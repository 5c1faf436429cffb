/*
 * Turns one user turn into the messages that the engine is fed. Context blocks and attachment
 * descriptions go into a synthetic message, the user's text and inlined media into a second one.
 * Either is left out when it would be empty, so a turn can give two messages, one or none. The
 * context message asks for a model call only when no human message follows, which keeps a turn to
 * one call. The transcript's version takes a separate path, from the text alone.
 */
import type { SDKUserMessage } from '@anthropic-ai/claude-agent-sdk';
import type { ContentBlockParam, TextBlockParam } from '@anthropic-ai/sdk/resources/messages';
import { assertContextBlocksWithinBudget, type OstralContextBlock } from '@ostral/core/agent/context-block';
import { formatAttachmentContext, formatFilesOnlyText } from '@ostral/core/sessions/attachment-context';
import { stripLoneSurrogates } from '@ostral/core/text/strip-lone-surrogates';
import {
  type DispatchAttachment,
  isUnroutedMedia,
  needsInlineCompatibilityFallback,
  shouldInlineAttachments,
} from './inline-attachments';

/** One user turn for the model. */
export interface ModelDispatchInput {
  human: { text: string; attachments: readonly DispatchAttachment[] };
  context: readonly OstralContextBlock[];
}

/** The engine keeps these as the ids of its transcript rows. */
interface MessageUuids {
  userMessageUuid?: string;
  contextMessageUuid?: string;
}

/**
 * An image of a type outside this list gives no block in attachmentBlocks, not even a notice.
 */
const INLINE_IMAGE_TYPES = ['image/jpeg', 'image/png', 'image/gif', 'image/webp'] as const;

export function buildModelDispatchInput({
  humanText,
  attachments = [],
  context = [],
}: {
  humanText: string;
  attachments?: readonly DispatchAttachment[];
  context?: readonly OstralContextBlock[];
}): ModelDispatchInput {
  return { human: { text: humanText, attachments }, context };
}

/**
 * A lone surrogate, such as half an emoji left by a cut, has no valid UTF-8 form, so texts are
 * stripped of them on the way out.
 */
const textBlock = (text: string): TextBlockParam => ({ type: 'text', text: stripLoneSurrogates(text) });
/**
 * Only the test uses the trimmed text; what is sent keeps its whitespace.
 */
const humanTextBlocks = (text: string) => (text.trim() ? [textBlock(text)] : []);

function userMessage<Block extends ContentBlockParam>(content: Block[], uuid: string | undefined) {
  return {
    type: 'user' as const,
    message: { role: 'user' as const, content },
    parent_tool_use_id: null,
    session_id: '',
    // The SDK types its ids as a UUID pattern; ours are UUIDs kept as plain text.
    ...(uuid && { uuid: uuid as NonNullable<SDKUserMessage['uuid']> }),
  };
}

/**
 * Gives nothing for an attachment that has a file route or is neither picture nor PDF. Those reach
 * the model through the context message, if at all.
 */
function attachmentBlocks(attachment: DispatchAttachment, mayInline: boolean): ContentBlockParam[] {
  const { type, name, mimeType } = attachment;
  if (!isUnroutedMedia(attachment)) return [];
  // The call to needsInlineCompatibilityFallback also narrows base64 to a string, which the code
  // below relies on.
  if (!mayInline || !needsInlineCompatibilityFallback(attachment)) {
    return [
      textBlock(
        `[Attached ${type}: ${name} — not shown because the combined attachment payload exceeded the inline limit; ask the user to resend a smaller version or save it to disk first]`,
      ),
    ];
  }
  const data = attachment.base64;
  if (type === 'pdf')
    return [
      { type: 'document', source: { type: 'base64', media_type: 'application/pdf', data }, title: name },
    ];
  // Finding the entry, rather than testing for it, yields the literal type that media_type
  // requires, where mimeType is a plain string.
  const mediaType = INLINE_IMAGE_TYPES.find((supported) => supported === mimeType);
  return mediaType ? [{ type: 'image', source: { type: 'base64', media_type: mediaType, data } }] : [];
}

function compileHumanContentBlocks({
  human: { text, attachments },
}: ModelDispatchInput): ContentBlockParam[] {
  // Decided once for the whole turn. Two PDFs of 6 Mi characters each add up to 12 Mi, over the
  // limit of 10 Mi, so neither is inlined.
  const mayInline = shouldInlineAttachments(attachments);
  const blocks = [
    ...attachments.flatMap((attachment) => attachmentBlocks(attachment, mayInline)),
    ...humanTextBlocks(text),
  ];
  if (blocks.length > 0 || attachments.length === 0) return blocks;
  // Files that gave no block, sent without text, would leave the turn with no human message; their
  // names stand in for it.
  return [textBlock(formatFilesOnlyText(attachments.map(({ name }) => name)))];
}

/**
 * Empty content and attachments without a description become empty arrays, which flatMap drops, so
 * no blank text block is sent.
 */
function compileContextAndAttachmentParts({ human, context }: ModelDispatchInput): string[] {
  return [
    ...context.flatMap(({ content }) => content || []),
    ...human.attachments.flatMap((attachment) => formatAttachmentContext(attachment) ?? []),
  ];
}

/** The hidden context message, then the user's own. Without the latter, the context message starts the turn. */
export function compileModelDispatchInputToSDKMessages(
  input: ModelDispatchInput,
  { userMessageUuid, contextMessageUuid }: MessageUuids = {},
): SDKUserMessage[] {
  // Comes first, so that a block over its budget throws before any message is built.
  assertContextBlocksWithinBudget(input.context);
  const contextParts = compileContextAndAttachmentParts(input);
  const humanBlocks = compileHumanContentBlocks(input);
  const messages: SDKUserMessage[] = [];
  if (contextParts.length > 0) {
    messages.push({
      ...userMessage(contextParts.map(textBlock), contextMessageUuid),
      isSynthetic: true,
      origin: { kind: 'coordinator' },
      shouldQuery: humanBlocks.length === 0,
    });
  }
  if (humanBlocks.length > 0) messages.push(userMessage(humanBlocks, userMessageUuid));
  return messages;
}

/** The turn as the transcript shows it: the user's text and nothing else. */
export function compileModelDispatchInputToOstralVisibleUserMessage(
  { human }: ModelDispatchInput,
  { userMessageUuid }: MessageUuids = {},
) {
  return userMessage(humanTextBlocks(human.text), userMessageUuid);
}
