/*
 * Pins down when the user gets a notice, by running whole turns against a scripted model and
 * collecting what the notice listener hears. An ordinary session reports its questions, answers
 * and failures. Hidden sessions and automation runs stay silent unless they have something to
 * tell, and repeated failures of one automation are held back until the user has looked or a day
 * has passed. Notices pile up in one array per test, so the order of the turns decides what the
 * later expectations see.
 */
import { apiError, toolUse } from '@ostral/testkit/scripted-model';
import { expect, test } from 'vitest';
import { markSessionRead } from './metadata/read-marks';
import { respondToUserInput } from './prompts/answer-prompts';
import { eventually, startSessionManager } from './session-manager.fixture';

const SONNET = { name: 'Venue', model: 'claude-sonnet-4-6' };

test('the user is told of a question, an answer and a failure, and of work in the background by what an automation has to tell, its first failure since they looked, and drafts', async () => {
  const app = await startSessionManager();
  const told: string[] = [];
  app.manager.events.addUserNoticeListener(({ session, text }) => told.push(`${session.name}: ${text}`));
  const session = await app.create(SONNET);
  const options = ['Rome', 'Oslo'].map((label) => ({ label, description: '' }));
  const question = { question: 'Which **city**?', header: 'City', multiSelect: false, options };
  // Two replies in order: the model first asks the question, then says "Booked." once it has been
  // answered.
  app.model.script(toolUse('AskUserQuestion', { questions: [question] }), 'Booked.');
  // Not awaited here, because the turn cannot end before the question is answered below.
  const turn = app.turn(session, 'Book a hall');
  const [asked] = await eventually(() => {
    expect(session.pendingUserActionRequests).toHaveLength(1);
    return session.pendingUserActionRequests;
  });
  await respondToUserInput(app.manager.context, session.id, asked!.requestId, { answers: {} });
  await turn;
  // The intercept stays for the rest of this test, so the automation runs that send "Add music"
  // further down fail by it too. Other prompts get undefined and go on to the scripted replies.
  app.model.intercept(({ raw }) =>
    raw.includes('Add music') ? apiError(400, 'invalid_request_error', 'Out of order') : undefined,
  );
  await app.turn(session, 'Add music');
  await eventually(() => expect(told).toHaveLength(3));
  // The notice asks without the Markdown asterisks of the question. The third notice, of the
  // failure, is only counted here.
  expect(told.slice(0, 2)).toEqual(['Venue: Which city?', 'Venue: Booked.']);

  const hidden = { ...SONNET, hidden: true };
  const automated = { ...hidden, triggeredBy: { automationId: 'a' } };
  const heartbeat = await app.create(hidden);
  await app.turn(heartbeat, 'Look around', { unattended: true });
  async function fail(): Promise<string> {
    const run = await app.create(automated);
    await app.turn(run, 'Add music', { unattended: true });
    return run.id;
  }
  // Three failures make two notices: the first tells, the second is silent, and marking that
  // second run read lets the third tell again.
  await fail();
  await markSessionRead(app.manager.context, await fail());
  await fail();
  app.model.script('Nothing new.');
  const quiet = await app.create(automated);
  await app.turn(quiet, 'Read the mail', { unattended: true });
  // A run that reports nothing new must neither send a notice nor leave the session marked unread.
  expect(quiet.hasUnread).toBeFalsy();
  app.model.script('The rent is due.');
  await app.turn(await app.create(automated), 'Remind me', { unattended: true });
  // The heartbeat's first turn told nothing. Now that the service names its session as one with
  // drafts, the same kind of turn must send the draft notice.
  app.manager.connect({ actionCardService: { listDrafters: async () => [heartbeat.id] } as never });
  await app.turn(heartbeat, 'Look again', { unattended: true });
  // Seven is the three from the open session, two failures, the rent and the draft.
  await eventually(() => expect(told).toHaveLength(7));
  expect(told.slice(3)).toEqual([
    'Venue: The provider rejected this request.',
    'Venue: The provider rejected this request.',
    'Venue: The rent is due.',
    'Venue: A draft waits for your approval.',
  ]);
});

test('an automation that goes on failing is heard of once a day', async () => {
  const app = await startSessionManager();
  const told: string[] = [];
  app.manager.events.addUserNoticeListener(({ text }) => told.push(text));
  app.model.intercept(() => apiError(400, 'invalid_request_error', 'Out of order'));
  const fail = async () => {
    const run = await app.create({ ...SONNET, hidden: true, triggeredBy: { automationId: 'stock' } });
    await app.turn(run, 'Look at the stock', { unattended: true });
    return run;
  };
  const yesterday = [await fail(), await fail()];
  // Moving both runs back by 24 hours puts their failures on an earlier day. The first of the pair
  // gave one notice and the second none, so the fresh failure brings the count to 2.
  for (const run of yesterday) run.createdAt = Date.now() - 86_400_000;
  await fail();
  expect(told).toHaveLength(2);
});

test('a run that did not start without its connected apps counts as a failure, and not by its prompt', async () => {
  // Both catalog calls reject, so the run fails before the scripted model has any part in it.
  const offline = () => Promise.reject(new Error('offline'));
  const app = await startSessionManager({
    managedCatalog: {
      buildManagedMcpServers: offline,
      fetchIntegrationsCatalog: offline,
      isRetryableManagedCatalogError: () => false,
    },
  });
  const told: string[] = [];
  app.manager.events.addUserNoticeListener(({ text }) => told.push(text));
  // Stock fails twice and mail once with the same prompt. Two notices are expected, one for each
  // automation, so failures are told apart by automation and not by what was asked.
  for (const automationId of ['stock', 'stock', 'mail']) {
    const run = await app.create({ ...SONNET, hidden: true, triggeredBy: { automationId } });
    await app.manager.sendMessage(run.id, 'Look at the stock', undefined, undefined, { unattended: true });
  }
  const failure = expect.stringContaining("Couldn't load your connected apps");
  await eventually(() => expect(told).toEqual([failure, failure]));
});
