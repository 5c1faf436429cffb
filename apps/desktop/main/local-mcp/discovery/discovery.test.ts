/*
 * Drives McpDiscoveryService with an injected fetch and lookup, so DNS answers are scripted and
 * requests stay on the machine. The first table holds URLs that must be turned down before any
 * request, the second runs the full probe against a local MCP server, and the third feeds the
 * probe answers it has to reject.
 */
import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js';
import { startHttpMcpServer } from '@ostral/testkit/mcp-servers/http-server';
import { expect, test, vi } from 'vitest';
import { untilTestEnds } from '../local-mcp.fixture';
import { McpDiscoveryService } from './discovery-service';

/**
 * Every host gets a public address, and split.example a private one after it, which shows that one
 * private address is enough to refuse a host.
 */
const lookup = async (host: string) => [
  { address: '8.8.8.8' },
  ...(host === 'split.example' ? [{ address: '10.0.0.1' }] : []),
];
const vet = (url: string, fetch: FetchLike) =>
  new McpDiscoveryService({ fetch, lookup }).resolveHostedUrlCandidate({ url });
const redirectTo = (location: string) => async () =>
  new Response(null, { status: 307, headers: { location } });

test.each([
  ['http://a.example', 'non-HTTPS'],
  ['https://me@a.example', 'embedded credentials'],
  ['https://a.example?api_key=1', 'credential-like'],
  ['https://2130706433', 'private or reserved IPv4'],
  ['https://[::ffff:127.0.0.1]', 'IPv4-mapped'],
  ['https://localhost.', 'local host'],
  ['https://metadata.google.internal', 'cloud metadata'],
  ['https://split.example', 'DNS returned 10.0.0.1'],
])('does not contact %s', async (url, message) => {
  const fetch = vi.fn();
  expect(await vet(url, fetch)).toMatchObject({
    trustLabels: [],
    evidence: [{ message: expect.stringContaining(message) }],
  });
  expect(fetch).not.toHaveBeenCalled();
});

test.each([
  [undefined, { automatedCheck: 'verified', evidence: [{}, { toolCount: 5 }] }],
  ['wanted', { automatedCheck: 'auth_required', configText: expect.stringContaining('"oauth"') }],
])('verifies a real server that wants the token %j', async (token, expected) => {
  const server = await untilTestEnds(startHttpMcpServer({ token }));
  // Ignores the address asked for and goes to the local server, so the candidate passes as a
  // public HTTPS URL.
  const candidate = await vet('https://a.example/mcp', (_, init) => fetch(server.mcpUrl, init));
  expect(candidate).toMatchObject({ trustLabels: ['protocol_verified'], ...expected });
});

// The oversized answer has a body of one character, so it is the declared length of 600000 that
// breaks the limit of 524288.
test.each([
  ['/mcp', redirectTo('https://127.0.0.1/'), 'Redirect target rejected'],
  ['/mcp', redirectTo('/other'), 'during a protocol request'],
  ['/SSE', redirectTo('/SSE'), 'redirect limits'],
  [
    '/mcp',
    async () => new Response('x', { headers: { 'content-length': '600000' } }),
    'exceeded 524288 bytes',
  ],
])('a probe of %s fails (%#)', async (path, fetch, message) => {
  const { automatedCheck, evidence } = await vet(`https://a.example${path}`, fetch);
  expect([automatedCheck, evidence[1]?.message]).toEqual(['failed', expect.stringContaining(message)]);
});
