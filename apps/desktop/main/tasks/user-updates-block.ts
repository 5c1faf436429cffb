import { MAX_TASK_DESCRIPTION_CHARS } from '@ostral/core/tasks/task-input';
import { stripLoneSurrogates } from '@ostral/core/text/strip-lone-surrogates';

const START_MARKER = '<!-- ostral:task-user-updates -->';
const END_MARKER = '<!-- /ostral:task-user-updates -->';
const HEADING = '## User updates';
const DEFAULT_MAX_UPDATE_LINES = 20;
const MAX_INLINE_UPDATE_TEXT_CHARS = 1000;

interface UserUpdate {
  createdAt: string;
  sessionId: string;
  messageId: string;
  text: string;
}

interface DescriptionParts {
  prefix: string;
  updateLines: string[];
  suffix: string;
}

const safeIdentifier = (id: string) => id.replace(/[^\w.:-]/g, '_').slice(0, 160);

/** One line that can neither open nor close a marker. */
function safeText(text: string): string {
  const line = text.replace(/\s+/g, ' ').replaceAll('<!--', '< !--').replaceAll('-->', '-- >').trim();
  if (line.length <= MAX_INLINE_UPDATE_TEXT_CHARS) return line;
  return `${stripLoneSurrogates(line.slice(0, MAX_INLINE_UPDATE_TEXT_CHARS - 3))}...`;
}

function extractManagedBlock(description: string): DescriptionParts {
  const start = description.indexOf(START_MARKER);
  if (start < 0) return { prefix: description.trimEnd(), updateLines: [], suffix: '' };
  const prefix = description.slice(0, start).trimEnd();
  const rest = description.slice(start + START_MARKER.length);
  const end = rest.indexOf(END_MARKER);
  // Someone edited the end marker away, so what follows may be their own text. It is kept, after the new block.
  if (end < 0) return { prefix, updateLines: [], suffix: rest.trimStart() };
  const lines = rest.slice(0, end).split('\n');
  return {
    prefix,
    updateLines: lines.map((line) => line.trim()).filter((line) => line.startsWith('- ')),
    suffix: rest.slice(end + END_MARKER.length).trimStart(),
  };
}

function render({ prefix, updateLines, suffix }: DescriptionParts): string {
  const block = [START_MARKER, HEADING, '', ...updateLines, END_MARKER].join('\n');
  return [prefix, block, suffix].filter(Boolean).join('\n\n');
}

/** The oldest lines make room. Nothing is answered when not even the newest fits. */
function renderWithinLimit(parts: DescriptionParts): string | undefined {
  for (const index of parts.updateLines.keys()) {
    const rendered = render({ ...parts, updateLines: parts.updateLines.slice(index) });
    if (rendered.length <= MAX_TASK_DESCRIPTION_CHARS) return rendered;
  }
  return undefined;
}

/** A new description with the user's updates of the one that it replaces, whose writer may not have read them. */
export function keepUserUpdates(replaced: string | null, description: string): string {
  const { updateLines } = extractManagedBlock(replaced ?? '');
  return renderWithinLimit({ ...extractManagedBlock(description), updateLines }) ?? description;
}

/**
 * The description with one more line in its block of user updates. Nothing is answered when the message is recorded
 * already, or when not even its own line fits.
 */
export function appendTaskDescriptionUserUpdate(
  description: string | null,
  update: UserUpdate,
): string | undefined {
  const messageId = safeIdentifier(update.messageId);
  const text = safeText(update.text);
  const parts = extractManagedBlock(description ?? '');
  if (!messageId || !text || parts.updateLines.some((line) => line.includes(`message: ${messageId}]`)))
    return undefined;

  const line = `- ${update.createdAt} [session: ${safeIdentifier(update.sessionId)}; message: ${messageId}]: ${text}`;
  return renderWithinLimit({
    ...parts,
    updateLines: [...parts.updateLines, line].slice(-DEFAULT_MAX_UPDATE_LINES),
  });
}
