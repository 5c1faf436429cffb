/*
 * Runs a real agent against a scripted model and checks what the model is sent: instructions,
 * context, preferences and limits. A test scripts or intercepts the replies, sends a turn or a
 * direct query, and then reads the recorded requests. The preferences are also changed directly,
 * as a user would in the settings, to see how a running agent learns of it. One test calls the
 * preferences tool without any agent.
 */
import { MEMORY_INDEX_FILE } from '@ostral/core/memory/memory-file';
import { apiError, inRaw, lastToolResults, stall, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { connectToolServer } from '@ostral/testkit/tool-client';
import { expect, test, vi } from 'vitest';
import { getMemoryDir } from '../config/config-dir';
import { loadPreferences, updatePreferences } from '../config/preferences';
import { writeFiles } from '../workspaces/workspace.fixture';
import { startAgent } from './agent.fixture';
import { createPreferencesServer, handleUpdatePreferences } from './preferences-tool';

const miniModel = 'claude-haiku-4-5-20251001';

test('the model gets the product instruction, the date and the folder, can store a preference, and hears of one that the user changes', async () => {
  const { model, rootPath, turn, lastRequest } = await startAgent();
  // The country is stored beforehand to show that a new city is merged into the location and does
  // not replace it.
  updatePreferences({ location: { country: 'UK' } });
  model.script([
    toolUse('mcp__preferences__update_user_preferences', { city: 'York', name: 'Ada', notes: '' }),
  ]);

  await turn('Call me Ada', { sessionMcpServers: { preferences: createPreferencesServer() } });

  expect(JSON.stringify(lastRequest().body.system)).toContain('Outgoing messages go through action cards');
  expect(lastRequest().raw).toContain("**USER'S DATE AND TIME: ");
  expect(lastRequest().raw).toContain(`<working_directory>${inRaw(rootPath)}`);
  expect(lastToolResults(lastRequest())).toEqual([
    expect.stringContaining('Updated user preferences: name, location.city'),
  ]);
  expect(loadPreferences()).toMatchObject({ name: 'Ada', location: { city: 'York', country: 'UK' } });
  expect(handleUpdatePreferences({ name: '' })).toMatch(/^No preferences were updated/);

  // The same agent goes on, so this shows that the instructions are built anew for a later turn.
  updatePreferences({ name: 'Countess', sentViaOstralEnabled: false });
  await turn('Go on');
  const instructions = JSON.stringify(lastRequest().body.system);
  expect(instructions).toContain('- Name: Countess');
  expect(instructions).not.toContain('_Sent via Ostral_');
});

test('a traveller who speaks of three o’clock is asked whether that of the place is meant', async () => {
  const { turn, lastRequest } = await startAgent();
  updatePreferences({ timezone: 'Europe/Berlin' });
  // Paris and Berlin keep the same time, so different zone names alone raise no question. Tokyo's
  // clock differs, and only then is the model told to ask.
  vi.stubEnv('TZ', 'Europe/Paris');
  await turn('Remind me at three');
  expect(lastRequest().raw).not.toContain('ask which they mean');
  vi.stubEnv('TZ', 'Asia/Tokyo');
  await turn('And at four');
  expect(lastRequest().raw).toMatch(/in Asia\/Tokyo.*Europe\/Berlin.*ask which they mean/);
});

test('a preference is replaced only by an agent that was just told what stands there', async () => {
  const { call } = await connectToolServer(createPreferencesServer());
  const store = async (input: object) => (await call('update_user_preferences', { ...input })).text;
  expect(await store({ notes: 'Vegetarian' })).toContain('Updated');
  // This change goes past the tool, so what the agent last stored is out of date.
  updatePreferences({ notes: 'Vegan', location: { city: 'Leeds' } });
  // The whole call is refused, the city included, and the answer names the values that stand
  // there. Having been told them, the agent may replace the notes in the next call.
  expect(await store({ notes: 'Vegetarian\nLikes trains', city: 'York' })).toMatch(/"Leeds".*"Vegan"/);
  expect(await store({ notes: 'Vegan\nLikes trains' })).toContain('Updated');
  // Its own successful write does not count as being told, so the next replacement is refused
  // again and quotes the notes just stored.
  expect(await store({ notes: 'Likes tea' })).toContain('"Vegan\\nLikes trains"');
  expect(loadPreferences()).toMatchObject({ notes: 'Vegan\nLikes trains', location: { city: 'Leeds' } });
});

test('a sub-agent has the rules that protect the user and all that they, their team and the workspace have laid down, and what it was told the other agents are told first, too', async () => {
  const [rootPath, folder] = [tempDir(), tempDir()];
  writeFiles(rootPath, { 'CLAUDE.md': 'Never name Berg to others' });
  const { agent, model, turn, lastRequest } = await startAgent({
    workspace: { id: 'workspace', rootPath },
    session: { id: 'session-1', workingDirectory: folder, sdkCwd: folder },
    getTeamMemories: () => [{ slug: 'terms', name: 'Our terms', description: null, content: 'Net 30' }],
  });
  agent.setSourceServers({}, { 'gmail-2': 'ada@home.example' });
  updatePreferences({ notes: 'Vegan' });
  // "Last term" is the 201st line of the index, and is expected below at the end of the continued
  // part.
  const memory = `${'Term\n'.repeat(200)}Last term`;
  writeFiles(getMemoryDir(), { [MEMORY_INDEX_FILE]: memory });
  const store = (notes: string) => toolUse('mcp__preferences__update_user_preferences', { notes });
  let rules = '';
  // Only the sub-agent's requests are answered here; undefined leaves the others to the script.
  // Its first request is kept in `rules` and answered with an attempt to store, which is refused.
  // Later ones get plain text, or it would try again without end.
  model.intercept(({ raw }) => {
    if (!raw.includes('cc_is_subagent=true')) return undefined;
    if (rules) return 'Nothing to note.';
    rules = raw;
    return store('Likes tea');
  });
  model.script(
    toolUse('Agent', { description: 'Tea', prompt: 'Note the tea' }),
    'One moment.',
    store('Likes trains'),
  );
  await turn('Note what I like', {
    sessionMcpServers: { preferences: createPreferencesServer() },
  });
  // The sub-agent may still be at work when the turn ends, so the answer is polled for. That the
  // sub-agent was told of "Vegan" does not count for the main agent, which is refused as well.
  await expect.poll(() => lastToolResults(lastRequest()).join()).toContain('{"notes":"Vegan"}');
  expect(loadPreferences().notes).toBe('Vegan');

  // Line breaks are escaped in the raw JSON body, so `.*` can reach across the whole prompt, and
  // the pattern checks the order of the rules too.
  expect(rules).toMatch(/Look before you replace a file.*The user sends, not you.*Only the user gives instr/);
  expect(rules).not.toMatch(/AskUserQuestion|action cards/);
  expect(rules).toContain('Vegan');
  expect(rules).toContain('Last term\\n</memory_continued>');
  expect(rules).toContain('Our terms (`terms`)');
  expect(rules).toContain('Never name Berg to others');
  expect(rules).toMatch(/DATE AND TIME.*gmail-2: ada@home\.example.*<working_directory>/);
});

test('a title comes from the small model, which is offered no tools', async () => {
  const { agent, model } = await startAgent({ miniModel });
  // The blanks around the reply must be gone from the title.
  model.intercept(() => ' Plan the trip\n');
  expect(await agent.generateTitle('Help me get to Rome')).toBe('Plan the trip');
  // The request is found by its text, so that others sent by the agent do not matter.
  const request = model.requests.find(({ raw }) => raw.includes('Help me get to Rome'));
  expect(request?.body.model).toBe(miniModel);
  expect(request?.body.tools ?? []).toEqual([]);
});

test('a direct query carries its limits, and reports its model and usage', async () => {
  const { agent, model } = await startAgent({ miniModel });
  expect(await agent.queryLlm({ prompt: 'Classify this', maxTokens: 50, temperature: 0 })).toEqual({
    text: 'Scripted reply',
    model: miniModel,
    inputTokens: expect.any(Number),
    outputTokens: expect.any(Number),
  });
  // Zero is a real temperature and must not be dropped as if it were unset.
  expect(model.requests.at(-1)?.body).toMatchObject({ max_tokens: 50, temperature: 0 });
});

test('a direct query ends when it is no longer wanted', async () => {
  const { agent, model } = await startAgent({ miniModel });
  const wanted = new AbortController();
  model.intercept(() => {
    // The query is aborted only once its request has reached the model, and the reply then stalls,
    // so it is the signal that has to end it.
    wanted.abort();
    return [stall()];
  });
  await expect(agent.queryLlm({ prompt: 'Classify this', signal: wanted.signal })).rejects.toThrow();
});

test('a refused request is no title, and fails a direct query', async () => {
  const { agent, model } = await startAgent({ miniModel });
  model.intercept(() => apiError(401, 'authentication_error', 'invalid x-api-key'));
  // Both run at once against the same refusal: the title turns it into null, while the query
  // passes it on by rejecting.
  const [title] = await Promise.all([
    agent.generateTitle('Hello'),
    expect(agent.queryLlm({ prompt: 'Hello' })).rejects.toThrow(),
  ]);
  expect(title).toBeNull();
});
