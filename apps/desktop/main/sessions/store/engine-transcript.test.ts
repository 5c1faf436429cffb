/*
 * Runs the agent SDK against a scripted model, so that the transcript under test is one the engine
 * itself has written. The test first reads it by session id and folder, then reopens a stored
 * session that has no id and expects the same entries and the id.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { query } from '@anthropic-ai/claude-agent-sdk';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { getOstralSdkConfigDir } from '@ostral/shared/agent/launch/sdk-config';
import { readSdkTranscriptFromBinding } from '@ostral/shared/sessions/engine/read-transcript';
import { cleanEnvironment } from '@ostral/testkit/clean-environment';
import { SCRIPTED_API_KEY, startScriptedModel, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test } from 'vitest';
import { setUpStore } from './store.fixture';

test('reads back and recovers what the real engine wrote', async () => {
  // A space, an umlaut and 170 letters in one folder name make this a hard case for finding the
  // transcript by its folder.
  const cwd = join(tempDir(), 'Über uns', 'x'.repeat(170));
  mkdirSync(cwd, { recursive: true });
  // The text looks like a command's markup, yet the entry that carries it has to come back as a
  // plain tool result.
  writeFileSync(join(cwd, 'note.txt'), '<command-name>/compact</command-name>');
  const model = await startScriptedModel();
  onTestFinished(() => model.close());
  // The first reply calls the tool, and the second answers once its result is there.
  model.script(toolUse('Read', { file_path: join(cwd, 'note.txt') }), 'It names a command.');

  const env = cleanEnvironment(tempDir(), {
    CLAUDE_CONFIG_DIR: getOstralSdkConfigDir(),
    ANTHROPIC_BASE_URL: model.url,
    ANTHROPIC_API_KEY: SCRIPTED_API_KEY,
  });
  let sdkSessionId = '';
  for await (const message of query({
    prompt: 'Read the note',
    options: { cwd, env, allowedTools: ['Read'] },
  })) {
    sdkSessionId = message.session_id ?? sdkSessionId;
  }

  const { service, create, restart } = setUpStore();
  const session = await create({ workingDirectory: cwd });
  session.entries = await readSdkTranscriptFromBinding({ sdkSessionId, sdkCwd: cwd });
  // An entry without visible text is represented by the type of its first block, which shows that
  // the tool call and its result are kept in order.
  expect(session.entries.map((entry) => visibleSessionEntryText(entry) || blocksOf(entry)[0]?.type)).toEqual([
    'Read the note',
    'tool_use',
    'tool_result',
    'It names a command.',
  ]);

  // The session never learnt the engine's id, so the load has to find the transcript by its folder.
  service.persistSidecar(session);
  const reopened = await restart(session);
  await service.ensureMessagesLoaded(reopened);
  expect(reopened).toMatchObject({ entries: session.entries, runtimeBinding: { sdkSessionId } });
});
