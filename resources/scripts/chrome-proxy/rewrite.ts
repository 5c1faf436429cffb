// Pure rules that keep a session inside its own tabs of the one shared browser.

import { isRecord } from '@ostral/core/json/is-record';
import { parseJsonObject } from '@ostral/core/json/parse-json-object';
import { BROWSER_CALLER_ARGUMENT } from '@ostral/shared/chrome/lease-files';
import { type Message, recordOf, toolCall } from './json-rpc';

const CHROME_MCP_DENIED_TOOLS = new Set<unknown>([
  'take_heapsnapshot',
  'screencast_start',
  'screencast_stop',
]);
const CHROME_MCP_DENIED_ARGUMENTS = new Map<unknown, string[]>([
  ['evaluate_script', ['filePath', 'sourcePath']],
]);
/** Tools for building web sites, and the proxy's own. Their descriptions would only cost the model's attention. */
const CHROME_MCP_HIDDEN_TOOLS = new Set<unknown>(['get_css_styles', 'get_tab_id', 'set_logpoints']);
/** Their `pageId` names the page they act on. */
const CHROME_MCP_PAGE_TARGETED_TOOLS = new Set<unknown>(['select_page', 'close_page']);
/** They act on the selected page. The server wants its `pageId`, which the agent never sees. */
const CHROME_MCP_PAGE_SCOPED_TOOLS = new Set<unknown>([
  'click',
  'drag',
  'evaluate_script',
  'fill',
  'fill_form',
  'get_console_message',
  'handle_dialog',
  'hover',
  'lighthouse_audit',
  'list_console_messages',
  'navigate_page',
  'press_key',
  'take_heapsnapshot',
  'take_screenshot',
  'take_snapshot',
  'type_text',
  'upload_file',
  'wait_for',
]);

const SELECTED = ' [selected]';

export const TAB_CLOSED =
  'Your active Chrome tab was closed. Call list_pages to see your tabs, then select_page or new_page to continue.';

export type ChromeProxyVerdict =
  | { kind: 'forward'; line: string }
  | { kind: 'deny'; id: unknown; error: { code: number; message: string } }
  | { kind: 'drop' };

/** Ids are compared by value and type, so the text "3" is not page 3. */
type OwnedPageIds = ReadonlySet<unknown>;

/** What a rule wants done with a call: refuse it, add arguments, or (nothing) let it pass. */
type Ruling = { refuse: string } | { add: Message } | undefined;

function applyRule(line: string, rule: (tool: unknown, args: Message) => Ruling): ChromeProxyVerdict {
  const message = parseJsonObject(line);
  if (message?.method !== 'tools/call' || !isRecord(message.params)) return { kind: 'forward', line };
  const { id, params } = message;
  const args = recordOf(params.arguments);
  const ruling = rule(params.name, args);
  if (!ruling) return { kind: 'forward', line };
  if ('add' in ruling)
    return {
      kind: 'forward',
      line: JSON.stringify({ ...message, params: { ...params, arguments: { ...args, ...ruling.add } } }),
    };
  if (id === undefined || id === null) return { kind: 'drop' };
  return { kind: 'deny', id, error: { code: -32602, message: ruling.refuse } };
}

const disabled = (what: unknown) => ({
  refuse: `Chrome tool "${what}" is disabled until Ostral has a workspace-root file policy.`,
});

function guardPage(tool: unknown, pageId: unknown, owned: OwnedPageIds): Ruling {
  if (pageId === undefined || owned.has(pageId)) return undefined;
  const verb = tool === 'close_page' ? 'closed' : 'addressed';
  const page = typeof pageId === 'object' ? JSON.stringify(pageId) : pageId;
  return {
    refuse: `Chrome page ${page} belongs to another session and cannot be ${verb} from here. Call list_pages to see your own pages.`,
  };
}

export function applyChromeMcpProxyPolicy(line: string): ChromeProxyVerdict {
  return applyRule(line, (tool, args) => {
    if (CHROME_MCP_DENIED_TOOLS.has(tool)) return disabled(tool);
    if (CHROME_MCP_HIDDEN_TOOLS.has(tool)) return { refuse: `There is no Chrome tool "${tool}".` };
    const argument = CHROME_MCP_DENIED_ARGUMENTS.get(tool)?.find((name) => name in args);
    if (argument) return disabled(`${tool}.${argument}`);
    // A new tab in front would take the focus from whatever the user is doing.
    return tool === 'new_page' && !('background' in args) ? { add: { background: true } } : undefined;
  });
}

export function guardOwnedPageTargets(line: string, owned: OwnedPageIds): ChromeProxyVerdict {
  return applyRule(line, (tool, { pageId }) =>
    CHROME_MCP_PAGE_TARGETED_TOOLS.has(tool) ? guardPage(tool, pageId, owned) : undefined,
  );
}

export function injectOwnedPageId(
  line: string,
  selectedPageId: number | undefined,
  owned: OwnedPageIds,
): ChromeProxyVerdict {
  return applyRule(line, (tool, { pageId }) => {
    if (!CHROME_MCP_PAGE_SCOPED_TOOLS.has(tool)) return undefined;
    if (pageId !== undefined) return guardPage(tool, pageId, owned);
    if (owned.has(selectedPageId)) return { add: { pageId: selectedPageId } };
    return { refuse: TAB_CLOSED };
  });
}

/** A sub-agent is named in its calls, which the server must not see. The chat's own agent is not. */
export function takeCaller(line: string): { line: string; caller?: string } {
  const message = parseJsonObject(line);
  const params = recordOf(message?.params);
  const { [BROWSER_CALLER_ARGUMENT]: caller, ...args } = recordOf(params.arguments);
  if (typeof caller !== 'string') return { line };
  return { line: JSON.stringify({ ...message, params: { ...params, arguments: args } }), caller };
}

/** Leaves the current page to the agent that it belongs to. */
export function navigateInNewTab(line: string): string {
  const message = parseJsonObject(line);
  const params = recordOf(message?.params);
  const { url, timeout } = recordOf(params.arguments);
  if (params.name !== 'navigate_page' || !url) return line;
  return JSON.stringify({ ...message, ...toolCall('new_page', { url, timeout, background: true }) });
}

/** The pages of the whole browser, when the answer lists them. */
export function extractPages(message: Message): Message[] | undefined {
  const { pages } = recordOf(recordOf(message.result).structuredContent);
  return Array.isArray(pages) ? pages.filter(isRecord) : undefined;
}

/** The server leaves an empty list out of its answer. */
export function completeListing(message: Message): Message {
  const { result } = message;
  if (!isRecord(result) || result.isError === true || extractPages(message)) return message;
  return {
    ...message,
    result: { ...result, structuredContent: { ...recordOf(result.structuredContent), pages: [] } },
  };
}

export function extractSelectedPageId(message: Message): number | undefined {
  const { id } = extractPages(message)?.find(({ selected }) => selected === true) ?? {};
  return typeof id === 'number' ? id : undefined;
}

/** Clients show the model either the text or the structured content, so it goes into both. */
export function appendNews(message: Message, news: string[]): Message {
  const { result } = message;
  if (news.length === 0 || !isRecord(result) || !Array.isArray(result.content)) return message;
  return {
    ...message,
    result: {
      ...result,
      content: [...result.content, ...news.map((text) => ({ type: 'text', text }))],
      ...(isRecord(result.structuredContent) && { structuredContent: { ...result.structuredContent, news } }),
    },
  };
}

function scopePagesText(text: string, owned: OwnedPageIds, selectedPageId?: number): string {
  let inPages = false;
  return text
    .split('\n')
    .flatMap((line) => {
      if (line.startsWith('## ')) inPages = line === '## Pages';
      const id = inPages ? /^(\d+):\s/.exec(line)?.[1] : undefined;
      if (id === undefined) return line;
      const mark = Number(id) === selectedPageId ? SELECTED : '';
      return owned.has(Number(id)) ? line.replace(SELECTED, '') + mark : [];
    })
    .join('\n');
}

/** Shows an agent its chat's pages alone, and which of them it works in itself. */
export function scopePagesResponse(message: Message, owned: OwnedPageIds, selectedPageId?: number): Message {
  const pages = extractPages(message);
  if (!pages) return message;
  const result = recordOf(message.result);
  const scopePart = (part: unknown) =>
    isRecord(part) && part.type === 'text' && typeof part.text === 'string'
      ? { ...part, text: scopePagesText(part.text, owned, selectedPageId) }
      : part;
  return {
    ...message,
    result: {
      ...result,
      content: Array.isArray(result.content) ? result.content.map(scopePart) : result.content,
      structuredContent: {
        ...recordOf(result.structuredContent),
        pages: pages
          .filter(({ id }) => owned.has(id))
          .map((page) => ({ ...page, selected: page.id === selectedPageId })),
      },
    },
  };
}

/** The server's own words name the other default, and the agent would tell the user of a page that they do not see. */
function describeNewPage(tool: Message): Message {
  const schema = recordOf(tool.inputSchema);
  const properties = recordOf(schema.properties);
  const background = {
    ...recordOf(properties.background),
    description:
      'Whether to open the page in the background. Default is true: pass false only where the user is to see it at once.',
  };
  return { ...tool, inputSchema: { ...schema, properties: { ...properties, background } } };
}

function sanitizeChromeTool(tool: Message): Message {
  if (tool.name === 'new_page') return describeNewPage(tool);
  const stripped = new Set<unknown>(CHROME_MCP_DENIED_ARGUMENTS.get(tool.name));
  if (CHROME_MCP_PAGE_SCOPED_TOOLS.has(tool.name)) stripped.add('pageId');
  if (stripped.size === 0 || !isRecord(tool.inputSchema)) return tool;
  const { required, ...schema } = tool.inputSchema;
  if (isRecord(schema.properties))
    schema.properties = Object.fromEntries(
      Object.entries(schema.properties).filter(([name]) => !stripped.has(name)),
    );
  const stillRequired = Array.isArray(required) ? required.filter((name) => !stripped.has(name)) : [];
  return { ...tool, inputSchema: stillRequired.length > 0 ? { ...schema, required: stillRequired } : schema };
}

export function sanitizeChromeToolsList(result: unknown): unknown {
  if (!isRecord(result) || !Array.isArray(result.tools)) return result;
  const offered = result.tools
    .filter(isRecord)
    .filter(({ name }) => !CHROME_MCP_DENIED_TOOLS.has(name) && !CHROME_MCP_HIDDEN_TOOLS.has(name));
  return { ...result, tools: offered.map(sanitizeChromeTool) };
}
