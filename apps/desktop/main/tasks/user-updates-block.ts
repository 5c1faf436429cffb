import type { TodoTask } from '@ostral/core/tasks/task';
import { MAX_TASK_DESCRIPTION_CHARS, MAX_TASK_TITLE_CHARS } from '@ostral/core/tasks/task-input';
import { USER_UPDATES_END, USER_UPDATES_START } from '@ostral/core/tasks/user-updates';
import { stripLoneSurrogates } from '@ostral/core/text/strip-lone-surrogates';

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
  const start = description.indexOf(USER_UPDATES_START);
  if (start < 0) return { prefix: description.trimEnd(), updateLines: [], suffix: '' };
  const prefix = description.slice(0, start).trimEnd();
  const rest = description.slice(start + USER_UPDATES_START.length);
  const end = rest.indexOf(USER_UPDATES_END);
  // Someone edited the end marker away, so what follows may be their own text. It is kept, after the new block.
  if (end < 0) return { prefix, updateLines: [], suffix: rest.trimStart() };
  const lines = rest.slice(0, end).split('\n');
  return {
    prefix,
    updateLines: lines.map((line) => line.trim()).filter((line) => line.startsWith('- ')),
    suffix: rest.slice(end + USER_UPDATES_END.length).trimStart(),
  };
}

function render({ prefix, updateLines, suffix }: DescriptionParts): string {
  const block = [USER_UPDATES_START, HEADING, '', ...updateLines, USER_UPDATES_END].join('\n');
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

/** A text that was typed as the task and had no room in the title, which then is only its beginning. */
function typedText(title: string, description: string): string {
  const [line = ''] = description.split('\n', 1);
  return line.length > title.length && line.slice(0, MAX_TASK_TITLE_CHARS).trimEnd() === title ? line : '';
}

/** A new description with what the user has written in the one that it replaces, which its writer may not have read. */
export function keepUserText(
  { title, description: replaced }: Pick<TodoTask, 'title' | 'description'>,
  description: string,
): string {
  const { prefix, updateLines } = extractManagedBlock(replaced ?? '');
  const typed = typedText(title, prefix);
  const text = description.includes(typed) ? description : `${typed}\n\n${description}`;
  return renderWithinLimit({ ...extractManagedBlock(text), updateLines }) ?? text;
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
