/*
 * Runs an agent against a scripted model and a local MCP server whose one tool returns a given
 * result, then looks at what was saved and what the model was sent. The helper plays a whole turn,
 * and the tests differ in the server's name, the content and the reply to a summary request.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { startHttpMcpServer } from '@ostral/testkit/mcp-servers/http-server';
import { apiError, lastToolResults, type Reply, text, toolUse } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test } from 'vitest';
import { startAgent } from '../agent.fixture';

const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==';

async function exportReport(serverName: string, content: CallToolResult['content'], summaryReply: Reply) {
  const server = await startHttpMcpServer({
    createServer() {
      const reports = new McpServer({ name: 'reports', version: '1.0.0' });
      reports.registerTool('export', {}, () => ({ content }));
      return reports;
    },
  });
  onTestFinished(server.close);
  const { agent, model, rootPath, turn, lastRequest } = await startAgent({
    miniModel: 'claude-haiku-4-5-20251001',
  });
  // The name becomes part of the tool's name, which is how a test can pass for the managed
  // browser.
  agent.setSourceServers({ [serverName]: { type: 'http', url: server.mcpUrl } });
  // Requests for a summary are told apart by the small model's name. The others get the scripted
  // replies.
  model.intercept(({ body }) => (body.model.includes('haiku') ? summaryReply : undefined));
  model.script(toolUse(`mcp__${serverName}__export`, {}), text('Done.'));
  await turn('Export the report');
  const summaries = model.requests.filter(({ body }) => body.model.includes('haiku'));
  return {
    rootPath,
    summaries,
    request: lastRequest(),
    seen: JSON.stringify(lastToolResults(lastRequest())),
  };
}

// The last reply would show up in the result if a summary were asked for at that length.
test.each([
  [100_000, 'a summary', text('All rows are alike.'), 'All rows are alike.'],
  [100_000, 'a preview when the summary fails', apiError(400, 'invalid_request_error', 'No'), 'Preview:'],
  [600_000, 'a preview', text('Never asked for.'), 'Preview:'],
])(
  'an MCP result of %i characters is saved whole, and the model gets %s',
  async (length, _what, summaryReply, expected) => {
    // One row has 10 characters, so 100,000 makes 10,000 rows.
    const report = 'row 12345\n'.repeat(length / 10);
    const { rootPath, summaries, request, seen } = await exportReport(
      'reports',
      [
        { type: 'text', text: report },
        { type: 'image', mimeType: 'image/png', data: PIXEL },
      ],
      summaryReply,
    );

    // Passes without a check where no summary was requested.
    for (const { raw } of summaries) expect(raw).toContain('Export the report');
    const folder = join(rootPath, 'sessions/session-1/long_responses');
    const [saved = ''] = readdirSync(folder);
    expect(readFileSync(join(folder, saved), 'utf8')).toContain(report);
    expect(seen).toContain(`long_responses/${saved}`);
    expect(seen).toContain(expected);
    // Shows that the report itself did not reach the model along with its summary or preview.
    expect(seen.length).toBeLessThan(5000);
    expect(JSON.stringify(request.body.messages)).toContain('"type":"image"');
  },
);

test('a long page of the managed browser is saved too, and never summed up', async () => {
  // 23 characters 5,000 times make 115,000, more than the length that is summarised above.
  const page = 'uid=1_12 button "Save"\n'.repeat(5000);
  const { summaries, seen } = await exportReport(
    'chrome-browser',
    [{ type: 'text', text: page }],
    text('A page with buttons.'),
  );
  expect(summaries).toEqual([]);
  const [path] = /(?:\/|[A-Z]:)[^"\s]*tool-results\W+[^"\s\\]*/.exec(seen) ?? [];
  // The path was cut out of JSON text, so parsing it turns doubled backslashes back into single
  // ones.
  expect(readFileSync(JSON.parse(`"${path}"`), 'utf8')).toContain(page);
});
