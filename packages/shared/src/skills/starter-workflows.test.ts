/*
 * Drives one bundled workflow from the resources folder to a finished run. Loading the workspace
 * is what puts the skill into its root, the agent SDK then gets that root as a local plugin, and a
 * scripted local model answers in place of the real API.
 */
import { query } from '@anthropic-ai/claude-agent-sdk';
import { cleanEnvironment } from '@ostral/testkit/clean-environment';
import { SCRIPTED_API_KEY, startScriptedModel } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test } from 'vitest';
import { setUpWorkspace, skillText, writeFiles } from '../workspaces/workspace.fixture';
import { loadWorkspace } from '../workspaces/workspace-folders';
import { loadSkill } from './skill-storage';

test('the engine runs a seeded workflow by its command', async () => {
  const { home, root, resources } = setUpWorkspace();
  writeFiles(resources, { 'starter-workflows/order-lunch/SKILL.md': skillText('Order Lunch') });
  loadWorkspace(root);
  const model = await startScriptedModel();
  onTestFinished(() => model.close());
  model.script('Ordered.');

  const messages = query({
    prompt: `/${loadSkill(root, 'order-lunch')?.sdkCommand}`,
    options: {
      cwd: home,
      plugins: [{ type: 'local', path: root }],
      env: cleanEnvironment(home, { ANTHROPIC_API_KEY: SCRIPTED_API_KEY, ANTHROPIC_BASE_URL: model.url }),
    },
  });
  const results = [];
  // The stream has to be read to its end before the model's requests are complete.
  for await (const message of messages) if (message.type === 'result') results.push(message);
  expect(results).toMatchObject([{ result: 'Ordered.' }]);
  // The prompt holds just the slash command, so these words can reach the model only if the engine
  // replaced the command with the skill's text.
  expect(JSON.stringify(model.requests)).toContain('Do Order Lunch.');
});
