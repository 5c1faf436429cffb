import type {
  UserInputQuestion,
  UserInputRequest,
  UserInputResponse,
} from '@ostral/core/agent/user-input-request';
import { isRecord } from '@ostral/core/json/is-record';
import { recordsOf, textOf } from '@ostral/core/json/loose-values';
import { ASK_USER_QUESTION_TOOL_NAME, parseAskUserQuestionInput } from '@ostral/core/tools/ask-user-question';

function firstFreeId(baseId: string, taken: UserInputQuestion[]): string {
  let id = baseId;
  for (let suffix = 2; taken.some((question) => question.id === id); suffix += 1) id = `${baseId}_${suffix}`;
  return id;
}

/** Gives nothing when the model's input holds no usable question. */
export function buildUserInputRequestFromAskTool(
  threadId: string,
  toolUseId: string,
  toolInput: unknown,
): UserInputRequest | undefined {
  const entries: unknown[] =
    isRecord(toolInput) && Array.isArray(toolInput.questions) ? toolInput.questions : [];
  const questions: UserInputQuestion[] = [];
  for (const [index, entry] of entries.entries()) {
    // Read one by one, because a dropped entry still counts for the default ids.
    const asked = parseAskUserQuestionInput(ASK_USER_QUESTION_TOOL_NAME, { questions: [entry] })
      ?.questions[0];
    if (!asked) continue;
    questions.push({
      ...asked,
      id: firstFreeId(asked.id ?? `question_${index + 1}`, questions),
      header: asked.header ?? 'Question',
    });
  }
  if (questions.length === 0) return undefined;
  return { requestId: `ask-user-${toolUseId}`, threadId, turnId: toolUseId, itemId: toolUseId, questions };
}

/** The engine's tool reads its answers by question text, so its questions lose the space around theirs as well. */
export function answerAskTool(
  toolInput: Record<string, unknown>,
  { questions }: UserInputRequest,
  { answers }: UserInputResponse,
): Record<string, unknown> {
  return {
    ...toolInput,
    questions: recordsOf(toolInput.questions).map((asked) => ({
      ...asked,
      question: textOf(asked.question).trim(),
    })),
    answers: Object.fromEntries(
      questions.map(({ id, question }) => [question, answers[id]?.answers?.join(',') ?? '']),
    ),
  };
}
