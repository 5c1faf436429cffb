/*
 * Condenses what an MCP tool returned into a label, a headline and a few fields. mcpToolSummary
 * names the tool, unwraps the result and hands it to summarizeValue, which sends strings to the
 * text patterns and turns an unsuccessful envelope into a failure. Other data goes to
 * summarizeMcpData. An undefined outcome passes all the way up, so that the caller can choose
 * another view.
 */
import {
  INTEGRATION_DISPLAY_NAMES,
  stripIntegrationPrefix,
} from '@ostral/core/integrations/integration-names';
import { isRecord } from '@ostral/core/json/is-record';
import { capitalize } from '@ostral/core/text/capitalize';
import { compactWhitespace } from '@ostral/core/text/compact-whitespace';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import type { QualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import { firstText, humanizeKey, parseIfStructured, truncateText } from './result-text';
import { type McpSummary, summarizeMcpData } from './summarize-mcp-data';

const EXTRA_SERVER_DISPLAY_NAMES = {
  gitlab: 'GitLab',
  paypal: 'PayPal',
  openai: 'OpenAI',
  mongodb: 'MongoDB',
  postgresql: 'PostgreSQL',
  graphql: 'GraphQL',
  x: 'X',
};
/**
 * Integration names are spread last and win over the extra ones for the same key. Lookups are in
 * lower case, so a key with capitals would never be found.
 */
const SERVER_NAMES = new Map(Object.entries({ ...EXTRA_SERVER_DISPLAY_NAMES, ...INTEGRATION_DISPLAY_NAMES }));
const MESSAGE_KEYS = ['message', 'error', 'detail'];
const MAX_MESSAGE_LENGTH = 240;

type Outcome = McpSummary & { icon: 'failure' | 'result' };

/**
 * parsed is the unwrapped value the summary was made from, not the original text.
 */
export type McpToolSummary = Outcome & { label: string; parsed: unknown };

/**
 * A number at the end of the server slug is the account: "slack-2" gives "Slack (account 2)".
 * Without one the whole slug is the base, by way of the default.
 */
function describeMcpTool({ serverSlug, toolSlug }: QualifiedToolName) {
  const [, base = serverSlug, account] = /^(.+?)-(\d+)$/.exec(serverSlug) ?? [];
  const key = base.toLowerCase();
  const server = SERVER_NAMES.get(key) ?? capitalize(key);
  const action = humanizeKey(stripIntegrationPrefix(base, toolSlug));
  return { action, label: `${server}${account ? ` (account ${Number(account)})` : ''} · ${action}` };
}

/**
 * Entries without a value are dropped, so callers can pass a message that may be undefined.
 */
function failure(action: string, fields: Record<string, string | undefined>): Outcome {
  return {
    icon: 'failure',
    headline: `${action} failed`,
    fields: Object.entries(fields).flatMap(([label, value]) => (value ? [{ label, value }] : [])),
  };
}

function messageOf(error: unknown): string | undefined {
  return isRecord(error) ? firstText(error, MESSAGE_KEYS) : trimmedText(error);
}

/**
 * The upstream part may be plain text, an object or a list, of which the first entry counts. From
 * [{"message":"No  way"}] comes "No way"; where no message is found, the raw text is used.
 */
function extractUpstreamError(text: string): string | undefined {
  const upstream = /Upstream error:(.*)/s.exec(text)?.[1]?.trim();
  if (!upstream) return undefined;
  const parsed = parseIfStructured(upstream);
  return truncateText(
    compactWhitespace(messageOf(Array.isArray(parsed) ? parsed[0] : parsed) ?? upstream),
    MAX_MESSAGE_LENGTH,
  );
}

/**
 * Empty text has no summary. The two specific failures are tried before the general form "MCP
 * error -1: ...", and text that fits none of them is a result whose shortened self is the
 * headline.
 */
function summarizeMcpText(text: string, action: string): Outcome | undefined {
  if (!text) return undefined;
  const provider = /^ERROR:\s+(.+?) returned an error/i.exec(text)?.[1];
  if (provider) return failure(action, { Provider: provider, Error: extractUpstreamError(text) });
  const size = /^Error:\s*result\s*\(([\d,]+) characters\) exceeds/i.exec(text)?.[1];
  if (size) {
    return {
      icon: 'failure',
      headline: `Result truncated — ${size} chars exceeded token cap`,
      subtitle: 'Output was written to disk by the SDK',
    };
  }
  const shortened = truncateText(text, MAX_MESSAGE_LENGTH);
  return /^MCP error\s+-?\d+:/i.test(text)
    ? failure(action, { Error: shortened })
    : { icon: 'result', headline: shortened };
}

/**
 * An object with a successful or error key is an envelope. It fails on a message or on successful
 * being false, even if there is nothing to explain it. Otherwise its data is summarized, or the
 * envelope itself when data is missing or null.
 */
function summarizeValue(value: unknown, action: string): Outcome | undefined {
  if (typeof value === 'string') return summarizeMcpText(value.trim(), action);
  const envelope = isRecord(value) && ('successful' in value || 'error' in value) ? value : undefined;
  const message = messageOf(envelope?.error);
  if (message || envelope?.successful === false) return failure(action, { Error: message });
  const summary = summarizeMcpData(envelope?.data ?? value, action);
  return summary && { ...summary, icon: 'result' };
}

/**
 * Only the first block is used, and only if it is a text block; other values come back untouched.
 * Text that holds JSON is parsed once more.
 */
function unwrapContentBlocks(value: unknown): unknown {
  const first: unknown = Array.isArray(value) ? value[0] : undefined;
  if (!isRecord(first) || first.type !== 'text') return value;
  return typeof first.text === 'string' ? parseIfStructured(first.text) : first.text;
}

/** Condenses the result of an MCP tool; undefined when it has nothing to make a headline of. */
export function mcpToolSummary(tool: QualifiedToolName, resultText: string): McpToolSummary | undefined {
  const { action, label } = describeMcpTool(tool);
  // Two layers of JSON may need opening: the list of blocks, then the text within the first.
  // [{"type":"text","text":"{\"response\":[]}"}] becomes an object whose response is an empty
  // list.
  const parsed = unwrapContentBlocks(parseIfStructured(resultText));
  const outcome = summarizeValue(parsed, action);
  return outcome && { ...outcome, label, parsed };
}
