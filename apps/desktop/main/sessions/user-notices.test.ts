import { apiError, toolUse } from '@ostral/testkit/scripted-model';
import { expect, test } from 'vitest';
import { respondToUserInput } from './prompts/answer-prompts';
import { eventually, startSessionManager } from './session-manager.fixture';

const SONNET = { name: 'Venue', model: 'claude-sonnet-4-6' };

test('the user is told of a question, an answer and a failure, and of work in the background only if it leaves a draft', async () => {
  const app = await startSessionManager();
  const told: string[] = [];
  app.manager.events.addUserNoticeListener(({ session, text }) => told.push(`${session.name}: ${text}`));
  const session = await app.create(SONNET);
  const options = ['Rome', 'Oslo'].map((label) => ({ label, description: '' }));
  const question = { question: 'Which **city**?', header: 'City', multiSelect: false, options };
  app.model.script(toolUse('AskUserQuestion', { questions: [question] }), 'Booked.');
  const turn = app.turn(session, 'Book a hall');
  const [asked] = await eventually(() => {
    expect(session.pendingUserActionRequests).toHaveLength(1);
    return session.pendingUserActionRequests;
  });
  await respondToUserInput(app.manager.context, session.id, asked!.requestId, { answers: {} });
  await turn;
  app.model.script(apiError(400, 'invalid_request_error', 'Out of order'));
  await app.turn(session, 'Add music');
  await eventually(() => expect(told).toHaveLength(3));
  expect(told.slice(0, 2)).toEqual(['Venue: Which city?', 'Venue: Booked.']);

  const hidden = { ...SONNET, hidden: true };
  const runs = [await app.create(hidden), await app.create(hidden)] as const;
  app.manager.connect({ actionCardService: { listDrafters: async () => [runs[1].id] } as never });
  for (const run of runs) await app.turn(run, 'Go', { unattended: true });
  await eventually(() => expect(told).toHaveLength(4));
  expect(told.at(-1)).toBe('Venue: A draft waits for your approval.');
});
