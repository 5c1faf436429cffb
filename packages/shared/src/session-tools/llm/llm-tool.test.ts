/*
 * Runs call_llm through a real session and looks at what reaches the model and what comes back to
 * the agent. With a key, requests go over HTTP to a scripted model on this machine, or to a bare
 * server where the reply has to be malformed or cut short. Without one, a queryFn stands in for
 * the session's connection. Each test starts from an empty configuration, so connections must be
 * added before the call that uses them.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { needs } from '@ostral/testkit/needs';
import { startScriptedModel } from '@ostral/testkit/scripted-model';
import { text, thinking, toolUse } from '@ostral/testkit/scripted-model/reply';
import { writeJson } from '@ostral/testkit/scripted-model/write-reply';
import { tempDir } from '@ostral/testkit/temp-dir';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { saveConfig } from '../../config/config-file';
import { addLlmConnection, updateLlmConnection } from '../../config/llm-connections';
import { getCredentialManager } from '../../credentials/manager';
import { openSession } from '../session-tools.fixture';

beforeEach(() => saveConfig({ workspaces: [], defaultWorkspaceId: null }));

/**
 * The ampersand in the name shows whether names are escaped in tags and in messages. Bytes can be
 * passed as well as text, for other encodings and for binary content.
 */
function fileOf(content: string | Buffer): string {
  const path = join(tempDir(), 'a&b.txt');
  writeFileSync(path, content);
  return path;
}

/**
 * The server accepts the key "right" alone, so passing another one brings about a refusal. The
 * slug matters only where two connections exist side by side.
 */
async function connectModel(key = 'right', slug = 'own') {
  const model = await startScriptedModel({ apiKey: 'right' });
  onTestFinished(() => model.close());
  addLlmConnection({
    slug,
    name: slug,
    providerType: 'anthropic_compat',
    authType: 'api_key',
    baseUrl: model.url,
  });
  await getCredentialManager().setLlmApiKey(slug, key);
  return model;
}

test('with a key, a file range in any encoding, a picture, a schema and the day go to the Messages API', async () => {
  const model = await connectModel();
  model.intercept(() => toolUse('structured_output', { valid: true }));
  // A byte order mark and two bytes per character, to prove that the text is decoded before its
  // lines are counted.
  const file = fileOf(Buffer.from('\uFEFF1\nCittà\n3', 'utf16le'));
  const receipt = join(tempDir(), 'receipt.png');
  writeFileSync(receipt, 'png');
  // The first path is relative and must be found through the working directory of the session, the
  // second is absolute. The range ends at 9 although the file has three lines.
  const attachments = [{ path: basename(file), startLine: 2, endLine: 9 }, receipt];
  const session = await openSession({ getWorkingDirectory: () => dirname(file) });
  const answer = await session.call('call_llm', {
    prompt: 'Check',
    attachments,
    outputFormat: 'validation',
  });

  expect(answer).toEqual({ text: '{\n  "valid": true\n}', isError: false });
  // Objects may hold more than is listed, but arrays must match in length, so there are exactly
  // five blocks: one for the text file, three around and including the picture, and the prompt at
  // the end.
  expect(model.requests[0]?.body).toMatchObject({
    max_tokens: 4096,
    system: expect.stringMatching(new RegExp(`^It is \\w+day, .*${new Date().getFullYear()}`)),
    tool_choice: { name: 'structured_output' },
    messages: [
      {
        content: [
          {
            text: `<file path="${join(dirname(file), 'a&amp;b.txt')}">\n[Lines 2-3 of 3]\nCittà\n3\n</file>`,
          },
          { text: `<file path="${receipt}">` },
          { type: 'image' },
          { text: '</file>' },
          { text: 'Check' },
        ],
      },
    ],
  });
});

test('an answer that was cut off does not pass for a whole one', async () => {
  await connectModel();
  // Handed out one per request, so the two calls below must keep this order: the plain text first,
  // then the structured answer.
  const answers = [
    { type: 'text', text: 'The first' },
    { type: 'tool_use', input: { items: [1] } },
  ];
  const server = await startLoopbackServer((_, response) =>
    writeJson(response, { content: [answers.shift()], stop_reason: 'max_tokens' }),
  );
  onTestFinished(server.close);
  updateLlmConnection('own', { baseUrl: server.url });
  const { call } = await openSession();
  // Text that was cut off is still of use and comes back with a note. A structured answer with a
  // part missing could be mistaken for complete, so it becomes an error.
  expect((await call('call_llm', { prompt: 'Tell' })).text).toMatch(/^The first\n\[.*cut off/);
  expect(await call('call_llm', { prompt: 'List', outputFormat: 'extraction' })).toEqual({
    text: expect.stringContaining('cut off'),
    isError: true,
  });
});

test('an answer with thinking is streamed', async () => {
  const model = await connectModel();
  model.intercept(() => [thinking('Hm'), text('Yes')]);
  const answer = await (await openSession()).call('call_llm', {
    prompt: 'a',
    model: 'SONNET',
    thinking: true,
    temperature: 0,
  });
  expect(answer.text).toBe('<thinking>\nHm\n</thinking>\n\nYes');
  // The limit is the default output of 4096 plus the default thinking budget of 10,000. The
  // temperature of 0 that was asked for gives way to 1.
  expect(model.requests[0]?.body).toMatchObject({ stream: true, max_tokens: 14_096, temperature: 1 });
});

test('Opus thinks without a budget', async () => {
  const model = await connectModel();
  model.intercept(() => [thinking('Hm'), text('Yes')]);
  const { call } = await openSession();
  // Each name is made the connection's one model in turn, so that it is sent as it stands. The
  // newer model gets adaptive thinking, the older one the enabled mode.
  for (const name of ['anthropic/claude-opus-4.7', 'claude-opus-4-5']) {
    updateLlmConnection('own', { models: [name] });
    await call('call_llm', { prompt: 'a', model: name, thinking: true });
  }
  expect(model.requests.map(({ body }) => body.thinking?.type)).toEqual(['adaptive', 'enabled']);
});

test("the models are the connection's own", async () => {
  const model = await connectModel();
  updateLlmConnection('own', { models: ['big', { id: 'quick-1', name: 'Quick fast' }], defaultModel: 'big' });
  model.intercept(() => text('Yes'));
  const { call } = await openSession();
  // No name leads to the small model, "BIG" matches in spite of its case, and "opus", which the
  // connection does not list, ends up as its default model.
  for (const args of [{}, { model: 'BIG' }, { model: 'opus' }])
    await call('call_llm', { prompt: 'a', ...args });
  expect(model.requests.map(({ body }) => body.model)).toEqual(['quick-1', 'big', 'big']);
  // The error offers the connection's models rather than the registry's. This one has no short
  // name, so its id stands alone.
  expect((await call('call_llm', { prompt: 'a', model: 'none' })).text).toContain('  - quick-1');
});

test('a refused key is explained', async () => {
  await connectModel('wrong');
  expect((await (await openSession()).call('call_llm', { prompt: 'a' })).text).toMatch(
    /^Error: API Error \(401\): .*\nAuthentication failed\./,
  );
});

test("a chat's files go to nobody but the connection that was chosen for it", async () => {
  // Both servers would accept the key, so the request counts show that the slug of the session
  // alone decided.
  const [usual, chosen] = [await connectModel(), await connectModel('right', 'chosen')];
  const { call } = await openSession({ connectionSlug: 'chosen' });
  await call('call_llm', { prompt: 'a', attachments: [fileOf('ok')] });
  expect([usual.requests.length, chosen.requests.length]).toEqual([0, 1]);
});

test("without a key the session's connection is asked, with the schema as an instruction", async () => {
  // The empty text also checks that the agent gets a readable sentence instead of nothing, and
  // that this is not an error.
  const queryFn = vi.fn(async () => ({ text: '' }));
  const outputSchema = { type: 'object', properties: { total: { type: 'number' } } };
  const answer = await (await openSession({ queryFn })).call('call_llm', { prompt: 'Sum', outputSchema });
  expect(answer).toEqual({ text: '(Model returned empty response)', isError: false });
  // There is no tool to force on this path, so the schema has to appear in the system prompt. The
  // pattern needs its s flag to match across lines.
  expect(queryFn).toHaveBeenCalledWith(
    expect.objectContaining({ prompt: 'Sum', systemPrompt: expect.stringMatching(/^You MUST.*"total"/s) }),
  );
});

test('a pipe is not read', async () => {
  needs('pipes among its files');
  const pipe = join(tempDir(), 'pipe');
  // Nothing ever writes to this pipe, so an attempt to read it would wait and the test would not
  // finish.
  execFileSync('mkfifo', [pipe]);
  const { call } = await openSession({ queryFn: async () => ({ text: '' }) });
  expect((await call('call_llm', { prompt: 'a', attachments: [pipe] })).text).toContain('not a regular file');
});

test('a call that cannot work is refused with the reason', async () => {
  const { call } = await openSession({ queryFn: () => Promise.reject(new Error('down')) });
  // Some cases break two rules and so fix the order of the checks. The first also names an unknown
  // model, yet hears about thinking; the missing picture is refused for being one, before anybody
  // looks for it. The repeated import makes 2001 lines, counting the empty last one. The long line
  // has a range, which lets it past the limit for a single file and on to the one for the total.
  // The last case fails in the queryFn itself.
  for (const [args, reason] of [
    [{ thinking: true, outputFormat: 'summary', model: 'none' }, 'Cannot use thinking'],
    [{ model: 'none' }, 'Unknown model: "none"'],
    [{ thinking: true, model: 'haiku' }, 'not supported on Haiku'],
    [{ attachments: ['/missing.PNG'] }, 'Image attachments require'],
    [
      { attachments: [fileOf('ok'), fileOf('a\0\0')] },
      'Attachment 2: "a&amp;b.txt" appears to be a binary file',
    ],
    [{ attachments: [fileOf('import a\n'.repeat(2000))] }, '  Lines 1504-2001: imports'],
    [{ attachments: [{ path: fileOf('x'.repeat(2_000_001)), startLine: 1 }] }, 'exceeds 2MB'],
    [{}, 'call_llm failed: down'],
  ] as const) {
    expect(await call('call_llm', { prompt: 'a', ...args })).toEqual({
      text: expect.stringContaining(reason),
      isError: true,
    });
  }
});
