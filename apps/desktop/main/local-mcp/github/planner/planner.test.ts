/*
 * Tests the planner from both ends. The first two tests run the engine against a scripted model
 * server and check the move to another configuration, the tool list and the time-out. The table
 * tests call the validator directly with small changes to one valid plan, so each row shows the
 * effect of its own fields.
 */
import type { TrustedGithubPlannerEvent } from '@ostral/core/local-mcp/github-install';
import { useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { apiError, SCRIPTED_API_KEY, stall, startScriptedModel } from '@ostral/testkit/scripted-model';
import { expect, test } from 'vitest';
import { untilTestEnds } from '../../local-mcp.fixture';
import { parseTrustedGithubRepoInput } from '../pin-repo';
import { validatePlanDraft } from './plan-validation';
import { DefaultTrustedGithubPlanner } from './planner';

useFreshConfigFolder();

const REPO = {
  ...parseTrustedGithubRepoInput('acme/notes'),
  defaultBranch: 'main',
  commitSha: 'a'.repeat(40),
};
/**
 * Leaves out requiredInputs and warnings, which normalizing fills in as lists. The rows below add
 * only what they test.
 */
const PLAN = {
  displayName: 'Notes',
  steps: [{ id: 'i', label: 'Install', command: 'npm' }],
  launch: { command: 'node' },
};
const input = (fields: object = {}) => ({
  id: 'token',
  label: 'Token',
  kind: 'secret',
  envName: 'TOKEN',
  ...fields,
});

async function startPlanner(planTimeoutMs?: number) {
  const model = await untilTestEnds(startScriptedModel());
  const planner = new DefaultTrustedGithubPlanner({
    resolveCredentials: async () => ({ apiKey: SCRIPTED_API_KEY, baseUrl: model.url, authMode: 'apiKey' }),
    // Without retries inside the engine, the scripted 429 reaches the planner, and the second
    // scripted reply is left for its next attempt.
    resolveRuntimeConfig: () => ({ envDefaults: { CLAUDE_CODE_MAX_RETRIES: '0' } }),
    planTimeoutMs,
  });
  return { model, planner };
}

test('after a rate limit the engine plans with the next configuration, and with web search alone', async () => {
  const { model, planner } = await startPlanner();
  // The second reply has prose directly in front of unfenced JSON, so it also covers the search
  // for an object inside the text.
  model.script(apiError(429, 'rate_limit_error', 'Slow down'), `I looked it up.${JSON.stringify(PLAN)}`);
  const events: TrustedGithubPlannerEvent[] = [];
  expect(await planner.createPlan(REPO, (event) => events.push(event))).toMatchObject({
    displayName: 'Notes',
    warnings: [expect.stringContaining('with Opus xhigh')],
  });
  // Checks only that these kinds occur. Others, such as prompt and status, may occur too, in any
  // order.
  expect([...new Set(events.map(({ kind }) => kind))]).toEqual(
    expect.arrayContaining(['retry', 'text_delta', 'result']),
  );
  // Looks at the last request the model received, which belongs to the attempt that succeeded.
  expect(model.turns.at(-1)?.body.tools).toMatchObject([{ name: 'WebSearch' }]);
});

test('a time-out is not retried', async () => {
  // The limit of 1000 ms is what the message shows as 1s.
  const { model, planner } = await startPlanner(1000);
  model.script(stall());
  await expect(planner.createPlan(REPO)).rejects.toThrow('timed out after 1s.');
});

test.each([
  [{ required: false, envName: 'TOKEN or KEY' }, 0],
  [{ description: 'Required only when a proxy is set' }, 0],
  [{ description: 'When signed in, open Settings' }, 1],
])('of the input %j, %i is asked for', (fields, count) => {
  const { requiredInputs, warnings } = validatePlanDraft({ ...PLAN, requiredInputs: [input(fields)] });
  // An input that is skipped leaves one warning in its place, and one that is kept leaves none.
  // Hence the two numbers add up to 1.
  expect([requiredInputs.length, warnings.length]).toEqual([count, 1 - count]);
});

test.each([
  [{ requiredInputs: [input(), input({ id: 'other' })] }, 'Duplicate required input env "TOKEN".'],
  [{ launch: { command: 'node', cwd: '/etc' } }, 'must be relative'],
  [{ launch: { command: 'node', cwd: 'a\\..\\..' } }, 'must stay inside'],
  [{ steps: [] }, 'steps'],
])('refuses a plan with %j', (fields, message) => {
  // The last two cwd rows cover a rooted path and one that climbs out through backslashes. The
  // final row fails in the schema, whose message names the field.
  expect(() => validatePlanDraft({ ...PLAN, ...fields })).toThrow(message);
});
