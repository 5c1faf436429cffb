/**
 * Reduces a prompt, its session context and its attachments to lower-case texts and a few counts,
 * which the turn policies classify. Each text keeps its source, so a match can be traced back to
 * where it came from. Every attachment field is optional, and missing ones count as empty text,
 * zero or false.
 */
interface PolicyAttachment {
  type?: string;
  mimeType?: string;
  name?: string;
  size?: number;
  originalSize?: number;
  wasResized?: boolean;
  conversionFailed?: boolean;
}

export interface TurnPolicyContext {
  sessionName?: string;
  sessionLabel?: string;
  modelContextKinds?: string[];
  attachments?: PolicyAttachment[];
}

export interface ClassificationInput {
  /** Trimmed, lower-cased and never empty. */
  texts: { source: 'prompt' | 'session_context' | 'attachment'; text: string }[];
  attachmentStats: ReturnType<typeof summarizeAttachments>;
}

const lower = (text = '') => text.trim().toLowerCase();

/**
 * One attachment can count as both image and PDF, for instance type `image` with a name ending in
 * `.pdf`. The largest size includes the original one, so 200 bytes resized from 900 gives 900; the
 * leading 0 covers an empty list.
 */
function summarizeAttachments(attachments: PolicyAttachment[]) {
  const countOf = (matches: (attachment: PolicyAttachment) => unknown) => attachments.filter(matches).length;
  return {
    count: attachments.length,
    imageCount: countOf(
      ({ type, mimeType }) => lower(type) === 'image' || lower(mimeType).startsWith('image/'),
    ),
    pdfCount: countOf(
      ({ type, mimeType, name }) =>
        lower(type) === 'pdf' || lower(mimeType) === 'application/pdf' || lower(name).endsWith('.pdf'),
    ),
    maxBytes: Math.max(0, ...attachments.flatMap(({ size = 0, originalSize = 0 }) => [size, originalSize])),
    resizedCount: countOf(({ wasResized }) => wasResized),
    conversionFailedCount: countOf(({ conversionFailed }) => conversionFailed),
  };
}

export function buildClassificationInput(
  prompt: string,
  context: TurnPolicyContext = {},
): ClassificationInput {
  const { sessionName, sessionLabel, modelContextKinds = [], attachments = [] } = context;
  // Blank and missing texts drop out here. The order of the calls below matters, as the vision
  // classifier reports the source of the first match.
  const from = (source: ClassificationInput['texts'][number]['source'], texts: (string | undefined)[]) =>
    texts.map((text) => ({ source, text: lower(text) })).filter(({ text }) => text);
  return {
    texts: [
      ...from('prompt', [prompt]),
      ...from('session_context', [sessionName, sessionLabel, ...modelContextKinds]),
      ...from(
        'attachment',
        attachments.flatMap(({ name, mimeType }) => [name, mimeType]),
      ),
    ],
    attachmentStats: summarizeAttachments(attachments),
  };
}
