import { classifyLocalMcpTool } from '@ostral/core/local-mcp/classify-tool';
import { type McpServerConfig, parseMcpConfigFile } from '@ostral/core/local-mcp/mcp-config';
import { generateMcpServerKey } from '@ostral/core/local-mcp/server-key';
import { assert, expect, test } from 'vitest';
import { put, useFreshConfigFolder } from '../config/config-folder.fixture';
import { loadUserMcpServers } from './config/config-files';
import { deriveMcpConfigPatch } from './config/config-patch';
import { inspectLocalMcpConfigForWorkspace } from './config/inspect-config';
import { storedCredentialFromTokens } from './credentials/oauth-tokens';
import { classifyMcpRisks } from './review/risk-facts';
import { redactCommandPreview, redactUrlPreview } from './secrets/redact-config';
import { redactDiagnosticText } from './secrets/redact-text';

useFreshConfigFolder();

test('a workspace entry overrides a global one, and the switch disables only commands', () => {
  put('mcp.json', {
    mcpServers: { beta: { command: 'x' }, Alpha: { type: 'sse', url: 'https://a.example' } },
  });
  put('workspaces/w/mcp.json', { mcpServers: { beta: { command: 'y' } } });
  const { servers } = inspectLocalMcpConfigForWorkspace('w', { localMcpServersEnabled: false });
  expect(servers.map((row) => `${row.key} ${row.scope} ${row.effectiveState}`)).toEqual([
    'Alpha global active',
    'beta workspace disabled',
    'beta global overridden',
  ]);
});

test.each([
  ['{"mcpServers":[]}', 'mcpServers: Invalid input: expected record, received array'],
  ['{"mcpServers":{"a":{"env":{"TOKEN":hunter2-without-quotes}}}}', "Unexpected token 'h' in JSON"],
])('an invalid file is reported without its content: %s', (text, error) => {
  put('mcp.json', text);
  expect(inspectLocalMcpConfigForWorkspace('w')).toMatchObject({
    files: { global: { status: 'invalid', error } },
    servers: [],
  });
});

test('an entry that cannot be read is named and kept, and the others work, a bare address included', () => {
  const mcpServers = { bare: { url: 'https://a.example' }, odd: { type: 'http', url: 'file:///x' } };
  put('mcp.json', { mcpServers: { ...mcpServers, both: { command: 'x' } } });
  put('workspaces/w/mcp.json', { mcpServers: { both: {} } });
  const { files, servers } = inspectLocalMcpConfigForWorkspace('w');
  expect(files.global).toMatchObject({ status: 'loaded', error: '"odd" (url: URL must be HTTP(S))' });
  expect(servers.map(({ key, transport, effective }) => [key, transport, effective])).toEqual([
    ['bare', 'http', true],
    ['both', 'stdio', false],
  ]);
  expect(Object.keys(loadUserMcpServers('w'))).toEqual(['bare']);

  const parsed = parseMcpConfigFile({ mcpServers });
  assert(parsed.ok);
  const { after } = deriveMcpConfigPatch({ parsed: parsed.config, operation: 'remove', key: 'bare' });
  expect(after.raw).toEqual({ mcpServers: { odd: mcpServers.odd } });
});

test('previews hide secrets', () => {
  expect(
    redactCommandPreview(['run', '--api-key', 'a', '--token=b', 'ghp_12345678', 'pg://me:c@db', '-y']),
  ).toBe('run --api-key [redacted] --token=[redacted] [redacted] pg://me:[redacted]@db -y');
  expect(
    redactCommandPreview(['--header', 'Authorization: Bearer a', '--header=X-Api-Key:b', 'Accept: c']),
  ).toBe('--header Authorization: [redacted] --header=X-Api-Key:[redacted] Accept: c');
  const settings = JSON.stringify({ apiKey: 'a', page: 'b' });
  expect(redactCommandPreview([settings, JSON.stringify(settings)])).toBe(
    '{"apiKey":"[redacted]","page":"b"} "{\\"apiKey\\":\\"[redacted]\\",\\"page\\":\\"b\\"}"',
  );
  expect(redactUrlPreview('https://me:a@x.example/?token=b&page=1')).toBe(
    'https://[redacted]:[redacted]@x.example/?token=[redacted]&page=1',
  );
});

test.each<[{ args?: string[]; env?: Record<string, string> }, string]>([
  [{ env: { DATABASE_URL: 'pg://me:HIDDEN@db' } }, 'Cannot reach pg://me:HIDDEN@db'],
  [{ env: { DB_PASSWD: 'HIDDEN' } }, 'HIDDEN was refused'],
  [{ env: { A_TOKEN: 'a"HIDDEN' } }, '{"tried":"a\\"HIDDEN"}'],
  [{ env: { A_TOKEN: 'a HIDDEN' } }, 'GET /?t=a+HIDDEN'],
  [{ args: ['--api-key=HIDDEN'] }, 'HIDDEN was refused'],
  [{ args: ['--header', 'Authorization: Bearer HIDDEN'] }, 'HIDDEN was refused'],
  [{ args: ['--config', '{"apiKey":"HIDDEN"}'] }, 'HIDDEN was refused'],
  [{}, '{"authorization":"Basic HIDDEN"}'],
])('a server with %j cannot show its secret by printing %j', (entry, printed) => {
  expect(redactDiagnosticText(printed, { type: 'stdio', command: 'x', ...entry })).not.toContain('HIDDEN');
});

test('a draft gets back the secrets that it still shows redacted, and no others', () => {
  const mcpServers = { a: { type: 'stdio' as const, command: 'x', env: { A: 'secret' } } };
  const update = (env: Record<string, string>) =>
    deriveMcpConfigPatch({
      parsed: { raw: { mcpServers }, mcpServers, invalidServers: {} },
      operation: 'update',
      key: 'a',
      config: { ...mcpServers.a, env },
    });
  expect(update({ A: '[redacted]' }).after.mcpServers).toEqual(mcpServers);
  expect(() => update({ B: '[redacted]' })).toThrow('Replace redacted values');
});

test.each<[McpServerConfig, string[]]>([
  [
    { type: 'stdio', command: '/bin/npx', env: { A: '' } },
    ['local_command_execution', 'package_launcher', 'broad_file_access', 'secret_value'],
  ],
  [{ type: 'http', url: 'http://[::ffff:127.0.0.1]:1' }, ['network_endpoint', 'private_endpoint']],
  [{ type: 'http', url: 'https://fd.example' }, ['network_endpoint']],
])('the risks of %j', (config, kinds) => {
  expect(classifyMcpRisks(config, 'curated').map(({ kind }) => kind)).toEqual(kinds);
});

test.each([
  [{ name: 'createIssue' }, 'edit'],
  [{ name: 'mcp_list_issues' }, 'read'],
  [{ name: 'get', annotations: { readOnlyHint: true, destructiveHint: true } }, 'edit'],
  [{ name: 'issues', description: 'Search', inputSchema: { properties: { Body: {} } } }, 'unknown'],
  [{ name: 'issues', description: 'Search or delete' }, 'unknown'],
  [{ name: 'issues', description: 'Search them' }, 'read'],
])('the tool %j is %s', (tool, classification) => {
  expect(classifyLocalMcpTool(tool).classification).toBe(classification);
});

test('a generated key is the first free one', () => {
  expect([
    generateMcpServerKey(' My  Notes! ', ['my-notes', 'my-notes-1']),
    generateMcpServerKey('?', []),
    generateMcpServerKey('Files', []),
  ]).toEqual(['my-notes-2', 'mcp-server', 'files-1']);
});

test("a renewed token keeps the refresh token, but not the old token's expiry", () => {
  const renewed = storedCredentialFromTokens(
    { access_token: 'new', token_type: 'bearer' },
    { value: 'old', refreshToken: 'r', expiresAt: 1 },
  );
  expect(renewed).toMatchObject({ value: 'new', refreshToken: 'r', expiresAt: undefined });
});
