/*
 * Checks where the text that a user typed into a task's question ends up when that question
 * closes. Each case starts with one draft in the chat and one in the question, closes the question
 * in its own way, and compares all the drafts that are left. Without an answer the text joins the
 * chat's draft, with one it is cleared, and when the agent cannot be told it is back in the
 * question.
 */
import { answerDraftId } from '@ostral/core/sessions/answer-draft';
import { getAllSessionDrafts, setSessionDraft } from '@ostral/shared/config/drafts';
import { expect, test, vi } from 'vitest';
import type { SessionContext } from '../session-context';
import { startSessionManager } from '../session-manager.fixture';
import { refuseRequest, respondToUserInput } from './answer-prompts';
import { deleteTaskInputRequest, upsertTaskInputRequest } from './task-requests';

type Address = Parameters<typeof deleteTaskInputRequest>[1];

const answer = (context: SessionContext, { sessionId, requestId }: Address, answers: string[]) =>
  respondToUserInput(context, sessionId, requestId, { answers: { question_1: { answers } } });

/**
 * Just the next send is replaced. It reports the message as unsent without throwing, which makes
 * resumeTask reopen the prompt and restore its draft.
 */
async function failToAnswer(context: SessionContext, address: Address) {
  vi.spyOn(context, 'sendMessage').mockResolvedValueOnce({ isUnsent: true });
  await answer(context, address, ['Friday']);
}

test.each<[string, (context: SessionContext, address: Address) => unknown, object]>([
  ['withdrawn by the agent', deleteTaskInputRequest, { chat: 'Later\n\nFriday' }],
  [
    'dismissed',
    (context, at) => refuseRequest(context, at.sessionId, at.requestId),
    { chat: 'Later\n\nFriday' },
  ],
  ['closed without an answer', (context, at) => answer(context, at, []), { chat: 'Later\n\nFriday' }],
  ['answered', (context, at) => answer(context, at, ['Friday']), { chat: 'Later' }],
  ['answered in vain', failToAnswer, { chat: 'Later', question: 'Friday' }],
])('what was typed into a question that is %s is where the user looks', async (_way, close, drafts) => {
  const { create, manager } = await startSessionManager();
  // The task id has to match the one in the address, or upsertTaskInputRequest refuses the
  // request.
  const { id: sessionId } = await create({ todoTaskId: 'task' });
  const address = { sessionId, taskId: 'task' };
  const asked = upsertTaskInputRequest(manager.context, { ...address, message: 'Which day?' });
  const requestId = asked.ok ? asked.requestId : '';
  const draftId = answerDraftId({ sessionId, requestId }, { id: 'question_1' });
  setSessionDraft(sessionId, 'Later');
  setSessionDraft(draftId, 'Friday');

  await close(manager.context, { ...address, requestId });
  // The request's id is generated, so the ids are swapped for fixed names. The answered case
  // expects no entry for the question at all: a cleared draft must not be listed.
  const names = { [sessionId]: 'chat', [draftId]: 'question' };
  const left = [...getAllSessionDrafts()].map(([id, text]) => [names[id], text]);
  expect(Object.fromEntries(left)).toEqual(drafts);
});
