/*
 * Drives a Chrome MCP server over stdio through the shortest useful exchange: handshake, tool
 * list, one new page. Any step that fails or times out throws, and returning at all means success.
 * The child process is stopped either way.
 */
import type { McpServerConfig } from '@anthropic-ai/claude-agent-sdk';
import { isRecord } from '@ostral/core/json/is-record';
import { JsonRpcChild } from './json-rpc-child';

/** As long as two servers may take that start one after the other. */
const REQUEST_TIMEOUT_MS = 120_000;

const isSelectedPage = (page: unknown) => isRecord(page) && page.selected && typeof page.id === 'number';

/**
 * A missing isError passes, so the proof of success is a selected page with a numeric id. The
 * error quotes the pages received.
 */
function requireOpenedPage(result: unknown): void {
  const { isError, structuredContent } = isRecord(result) ? result : {};
  if (isError === true) throw new Error('Chrome MCP smoke new_page call returned isError=true');
  const pages = isRecord(structuredContent) ? structuredContent.pages : undefined;
  if (Array.isArray(pages) && pages.some(isSelectedPage)) return;
  throw new Error(
    `Chrome MCP smoke new_page result lacked a selected page id (structuredContent.pages=${JSON.stringify(pages)})`,
  );
}

/** A lease's proxy must start, list its tools and open a page. */
export async function runChromeMcpSmoke(
  { serverConfig }: { serverConfig: McpServerConfig },
  timeoutMs = REQUEST_TIMEOUT_MS,
): Promise<void> {
  // Checked before the child is created, so there is nothing to stop yet.
  if (serverConfig.type !== 'stdio')
    throw new Error(`Chrome smoke requires a stdio descriptor, got ${serverConfig.type}`);
  const proxy = new JsonRpcChild(serverConfig, timeoutMs);
  try {
    await proxy.request('initialize', {
      protocolVersion: '2024-11-05',
      capabilities: {},
      clientInfo: { name: 'ostral-smoke', version: '1.0' },
    });
    // MCP wants this notification after the reply to initialize and before ordinary requests.
    proxy.notify('notifications/initialized');
    await proxy.request('tools/list');
    requireOpenedPage(
      await proxy.request('tools/call', { name: 'new_page', arguments: { url: 'about:blank' } }),
    );
  } finally {
    proxy.stop();
  }
}
