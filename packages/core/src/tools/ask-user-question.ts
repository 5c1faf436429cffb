/*
 * Reads the questions out of a tool call's untyped input and keeps what is usable. A question
 * without text and an option without a label are dropped, and a call left with no question gives
 * null.
 */
import { isRecord } from '../json/is-record';
import { recordsOf } from '../json/loose-values';
import { trimmedText } from '../text/trimmed-text';

export const ASK_USER_QUESTION_TOOL_NAME = 'AskUserQuestion';

export interface AskedQuestion {
  id?: string;
  question: string;
  header?: string;
  options: { label: string; description: string }[];
  multiSelect?: boolean;
}

function parseQuestion(input: Record<string, unknown>): AskedQuestion | null {
  const question = trimmedText(input.question);
  if (!question) return null;
  // A missing description becomes an empty text, so `description` can be relied on to be a string.
  const options = recordsOf(input.options).flatMap((option) => {
    const label = trimmedText(option.label);
    return label ? [{ label, description: trimmedText(option.description) ?? '' }] : [];
  });
  const id = trimmedText(input.id);
  const header = trimmedText(input.header);
  // The first spelling that holds a boolean wins: a `multiSelect` of false beats a `multi_select`
  // of true.
  const multiSelect = [input.multiSelect, input.multi_select].find((value) => typeof value === 'boolean');
  // Optional fields are left out entirely rather than set to undefined.
  return {
    ...(id && { id }),
    question,
    ...(header && { header }),
    options,
    ...(multiSelect !== undefined && { multiSelect }),
  };
}

/** The usable questions of a recorded call. Accepts only the plain tool name. */
export function parseAskUserQuestionInput(
  toolName: string,
  input: unknown,
): { questions: AskedQuestion[] } | null {
  if (toolName !== ASK_USER_QUESTION_TOOL_NAME || !isRecord(input)) return null;
  const questions = recordsOf(input.questions).flatMap((question) => parseQuestion(question) ?? []);
  return questions.length > 0 ? { questions } : null;
}
