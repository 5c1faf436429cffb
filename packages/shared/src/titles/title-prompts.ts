import { stripLoneSurrogates } from '@ostral/core/text/strip-lone-surrogates';

const MAX_TITLE_LENGTH = 99;
const REPLY_FORMAT = 'Reply with ONLY a short task description (2-5 words).';
const STYLE_LINES = [
  "Write it in the language of the user's message.",
  'Start with a verb. Use plain text only - no markdown.',
  'Examples: "Fix authentication bug", "Add dark mode", "Refactor API layer", "Explain codebase structure"',
];

/** The cut may fall inside a surrogate pair, which the model's API would reject. */
function beginning(text: string, length: number): string {
  return stripLoneSurrogates(text.slice(0, length));
}

export function buildTitlePrompt(message: string): string {
  return [
    `What is the user trying to do? ${REPLY_FORMAT}`,
    ...STYLE_LINES,
    '',
    `User: ${beginning(message, 500)}`,
    '',
    'Task:',
  ].join('\n');
}

/** `recentUserMessages` is oldest first. */
export function buildRegenerateTitlePrompt(
  recentUserMessages: readonly string[],
  lastAssistantResponse: string,
): string {
  return [
    'Based on these recent messages, what is the current focus of this conversation?',
    REPLY_FORMAT,
    ...STYLE_LINES,
    '',
    'Recent user messages:',
    recentUserMessages.map((message) => beginning(message, 300)).join('\n\n'),
    '',
    'Latest assistant response:',
    beginning(lastAssistantResponse, 500),
    '',
    'Current focus:',
  ].join('\n');
}

/** The trimmed title, or null when the model's reply is empty or too long to be one. */
export function validateTitle(title: string | null | undefined): string | null {
  const trimmed = title?.trim();
  return trimmed && trimmed.length <= MAX_TITLE_LENGTH ? trimmed : null;
}
