/*
 * Checks the session tools through the engine: that they are offered to the model, and that a call
 * to each listed one reaches its handler. One table drives both checks, supplying the names to
 * look for, the arguments to script and a fragment of each answer. A second turn of the same
 * session then shows that a changed setting alters the offer without losing the conversation.
 */
import { saveConfig } from '@ostral/shared/config/config-file';
import { setSetting } from '@ostral/shared/config/settings';
import { toolUse } from '@ostral/testkit/scripted-model/reply';
import { expect, test } from 'vitest';
import { addScriptedConnection, newSession, startRuntime } from './runtime.fixture';

const PREFIX = 'mcp__session__';

/**
 * Several answers are refusals on purpose: they prove that the handler ran, without needing a
 * remote service.
 */
const CALLS: [tool: string, args: Record<string, unknown>, answer: string][] = [
  ['list_team_memories', {}, 'No team memories'],
  ['present_workflow_cards', { cards: [{ slug: 'brief' }] }, 'there is no workflow'],
  [
    'transform_data',
    {
      language: 'node',
      script: 'require("fs").writeFileSync(process.argv[2], "{}")',
      inputFiles: [],
      outputFile: 'a.json',
    },
    'Output written',
  ],
  ['download_remote_file', { url: 'http://localhost/a' }, 'must not point to localhost'],
  ['generate_image', { prompt: 'A fox' }, 'image backend egress'],
  ['search_companies', { keywords: ['tea'] }, 'Fiber API'],
  [
    'save_to_crm',
    { collection: 'leads', rows: [{ email: 'a@example.com' }], names: ['email'] },
    '1 new rows added',
  ],
  ['call_llm', { prompt: 'a', model: 'none' }, 'Unknown model'],
];

test('the engine offers the session tools that are switched on, and runs one of each family', async () => {
  saveConfig({ workspaces: [], defaultWorkspaceId: null });
  const { model, connectionBinding } = await addScriptedConnection('tools');
  const { turn } = await startRuntime(newSession({ connectionBinding }));
  const offered = () =>
    (model.turns.at(-1)?.body.tools ?? []).flatMap((tool) => ('name' in tool ? tool.name : []));
  const names = CALLS.map(([tool]) => PREFIX + tool);

  model.script(
    CALLS.map(([tool, args]) => toolUse(PREFIX + tool, args)),
    'Done',
  );
  await turn('Try them');
  expect(offered()).toEqual(expect.arrayContaining(names));
  const results = JSON.stringify(model.turns.at(-1)?.body.messages);
  for (const [, , answer] of CALLS) expect(results).toContain(answer);

  setSetting('fiberEnabled', false);
  await turn('Once more');
  // Lists the names no longer offered, so it fails both when the switched-off tool remains and
  // when another disappears with it.
  expect(names.filter((name) => !offered().includes(name))).toEqual([`${PREFIX}search_companies`]);
  expect(JSON.stringify(model.turns.at(-1)?.body.messages)).toContain('Try them');
});
