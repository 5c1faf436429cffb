/*
 * Checks the suggestion RPC against a scripted model server: which proposed plans survive, what
 * the prompt says, and how unusable replies are reported. Every test goes through `suggest`, which
 * returns both the RPC's response and the requests the model received, so either side can be
 * checked.
 */
import { connection, putConfig } from '@ostral/shared/config/config-folder.fixture';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import {
  apiError,
  type Reply,
  SCRIPTED_API_KEY,
  startScriptedModel,
  toolUse,
} from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createTasksAgentSuggestRpcs } from './agent-suggest-rpc';

const TASK = {
  id: 'rent',
  title: 'Pay rent',
  status: 'todo',
  scheduledAt: null,
  projectId: null,
  labelIds: ['l1'],
  createdAt: 'C',
};
const REQUEST = { query: 'tidy up', tasks: [TASK], projects: [], labels: [{ id: 'l1', name: 'Home' }] };

const plan = (...ops: unknown[]) => ({ title: 'Plan', detail: 'Why', ops });
const proposal = (input: Record<string, unknown>) => toolUse('propose_bulk_suggestions', input);

async function suggest(reply: Reply, defaultModel = 'large', scheduledAt: string | null = null) {
  vi.stubEnv('OSTRAL_TASKS_ALPHA', '1');
  // The server must run before the config is written, because the connection needs its URL. The
  // key is stored under the same name, 'own', as the connection.
  const model = await startScriptedModel();
  onTestFinished(() => model.close());
  model.intercept(() => reply);
  const own = { providerType: 'anthropic_compat', authType: 'api_key', baseUrl: model.url } as const;
  putConfig({ llmConnections: [connection('own', { ...own, models: [defaultModel], defaultModel })] });
  await getCredentialManager().setLlmApiKey('own', SCRIPTED_API_KEY);
  const response = await createTasksAgentSuggestRpcs({ proxyUrl: '' })['tasks.agentSuggest']({
    ...REQUEST,
    tasks: [{ ...TASK, scheduledAt }],
  });
  return { response, requests: model.requests };
}

test('keeps the first three plans that are well-formed and name only what was sent', async () => {
  // The model knows the task as 't1', not by its real id 'rent'; the expected result has it
  // translated back.
  const archive = { kind: 'archive', taskIds: ['t1'] };
  const newTasks = [
    { title: 'Kept', labelIds: ['l1'] },
    { title: 'Dropped', labelIds: ['l2'] },
    { title: '' },
  ];
  // The first plan loses both operations, as 't2' and project 'p' were never sent, and is dropped.
  // The second keeps just its create operation with the one valid task. Of the three archive plans
  // two fit, since the limit of three counts surviving plans only.
  const suggestions = [
    'junk',
    plan(
      { kind: 'delete', taskIds: ['t1', 't2'] },
      { kind: 'addToProject', taskIds: ['t1'], projectId: 'p' },
    ),
    plan(
      { kind: 'schedule', taskIds: ['t1'], clearSchedule: false },
      { kind: 'create', newTasks },
      { kind: 'x' },
    ),
    ...Array.from({ length: 3 }, () => plan(archive)),
  ];
  const { response, requests } = await suggest(proposal({ suggestions }));
  expect(response).toEqual({
    ok: true,
    data: {
      suggestions: [
        plan({ kind: 'create', newTasks: [newTasks[0]] }),
        ...Array(2).fill(plan({ ...archive, taskIds: ['rent'] })),
      ],
    },
  });
  expect(requests[0]?.body).toMatchObject({
    model: 'large',
    tool_choice: { name: 'propose_bulk_suggestions' },
  });
  // The fields that are null in `TASK`, its schedule and project, are left out of the row.
  expect(JSON.stringify(requests[0]?.body.messages)).toContain('{id=t1 status=todo labels=[l1] createdAt=C}');
});

test('the model is told the day on which the user asks and on which a task is due, in UTC the next one by then', async () => {
  // At this instant it is still 8 PM on December 30 in New York, five hours behind UTC. The due
  // time likewise falls on December 31 there. Only Date is faked, so real timers keep running for
  // the network calls.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-12-31T01:00Z') });
  vi.stubEnv('TZ', 'America/New_York');
  const { requests } = await suggest(proposal({ suggestions: [] }), 'large', '2027-01-01T04:59:59.999Z');
  const told = JSON.stringify(requests[0]?.body.messages);
  expect(told).toContain('Wednesday, December 30, 2026 at 08:00 PM EST');
  expect(told).toContain('scheduledAt=2026-12-31T23:59:59.999-05:00');
});

test.each([
  [proposal({}), 'Suggestion model returned an unparseable response'],
  ['No tool today.', 'returned no tool_use block for propose_bulk_suggestions'],
  [apiError(529, 'overloaded_error', 'Overloaded'), 'Suggestion call failed: 529'],
])('reports unusable answer %# after one request', async (reply, message) => {
  const { response, requests } = await suggest(reply);
  expect(response).toMatchObject({
    error: { category: 'internal', message: expect.stringContaining(message) },
  });
  // Holds for the 529 reply too: an overloaded model is not asked again.
  expect(requests).toHaveLength(1);
});

test.each([
  ['large', 0.5],
  ['anthropic/claude-opus-4.8', undefined],
])('%s is sent the temperature %j', async (model, temperature) => {
  const { requests } = await suggest(proposal({ suggestions: [] }), model);
  expect(requests[0]?.body).toMatchObject({ model });
  // Undefined means that the request carries no temperature at all.
  expect(Object(requests[0]?.body).temperature).toBe(temperature);
});
