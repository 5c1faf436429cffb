import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { startHttpMcpServer } from '@ostral/testkit/mcp-servers/http-server';
import { apiError, lastToolResults, text, toolUse } from '@ostral/testkit/scripted-model';
import { expect, onTestFinished, test } from 'vitest';
import { startAgent } from '../agent.fixture';

const PIXEL =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==';

test.each([
  [100_000, 'a summary', text('All rows are alike.'), 'All rows are alike.'],
  [100_000, 'a preview when the summary fails', apiError(400, 'invalid_request_error', 'No'), 'Preview:'],
  [600_000, 'a preview', text('Never asked for.'), 'Preview:'],
])(
  'an MCP result of %i characters is saved whole, and the model gets %s',
  { timeout: 60_000 },
  async (length, _what, summaryReply, expected) => {
    const report = 'row 12345\n'.repeat(length / 10);
    const server = await startHttpMcpServer({
      createServer() {
        const reports = new McpServer({ name: 'reports', version: '1.0.0' });
        reports.registerTool('export', {}, () => ({
          content: [
            { type: 'text', text: report },
            { type: 'image', mimeType: 'image/png', data: PIXEL },
          ],
        }));
        return reports;
      },
    });
    onTestFinished(server.close);
    const { agent, model, rootPath, turn, lastRequest } = await startAgent({
      miniModel: 'claude-haiku-4-5-20251001',
    });
    agent.setSourceServers({ reports: { type: 'http', url: server.mcpUrl } });
    model.intercept(({ body }) => (body.model.includes('haiku') ? summaryReply : undefined));
    model.script(toolUse('mcp__reports__export', {}), text('Done.'));

    await turn('Export the report');

    for (const { raw, body } of model.requests)
      if (body.model.includes('haiku')) expect(raw).toContain('Export the report');
    const folder = join(rootPath, 'sessions/session-1/long_responses');
    const [saved = ''] = readdirSync(folder);
    expect(readFileSync(join(folder, saved), 'utf8')).toContain(report);
    const seen = JSON.stringify(lastToolResults(lastRequest()));
    expect(seen).toContain(`long_responses/${saved}`);
    expect(seen).toContain(expected);
    expect(seen.length).toBeLessThan(5000);
    expect(JSON.stringify(lastRequest().body.messages)).toContain('"type":"image"');
  },
);
