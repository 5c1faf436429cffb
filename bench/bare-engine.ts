/*
 * Times the Claude Agent SDK by itself, replaying the prompt, tools and messages of one given
 * model request. The request is first turned into SDK options and user messages, which then go
 * through an input stream that stays open from turn to turn. The variable sentAt links sending and
 * receiving: it is set when a turn is sent and cleared at that turn's first text, so it also tells
 * whether a turn still waits for text.
 */
import { join } from 'node:path';
import { PassThrough } from 'node:stream';
import {
  type McpSdkServerConfigWithInstance,
  query,
  type SDKMessage,
  type SDKUserMessage,
} from '@anthropic-ai/claude-agent-sdk';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import { cleanEnvironment } from '@ostral/testkit/clean-environment';
import { type ModelRequest, SCRIPTED_API_KEY } from '@ostral/testkit/scripted-model';

/**
 * Only text deltas count. Other stream events, such as the start of a block or the delta of a
 * tool's input, do not stop the clock.
 */
function isText(message: SDKMessage): boolean {
  if (message.type !== 'stream_event') return false;
  return message.event.type === 'content_block_delta' && message.event.delta.type === 'text_delta';
}

/** A server whose tools are listed and never called. */
function serverOf(name: string, tools: object[]): McpSdkServerConfigWithInstance {
  // The list handler sits on the inner server because these tools already carry JSON Schema, while
  // McpServer's own registration takes Zod shapes. The tools capability has to be declared, or
  // setting the handler throws.
  const instance = new McpServer({ name, version: '1.0.0' }, { capabilities: { tools: {} } });
  instance.server.setRequestHandler(ListToolsRequestSchema, () => ({ tools }));
  return { type: 'sdk', name, instance };
}

/**
 * Splits the request's tools in two. A name that parses as qualified becomes a tool of a server
 * with that slug, grouped with its neighbours; any other name is passed on as a bare name. Tools
 * without an input_schema are left out of both.
 */
function toolsOf({ tools = [] }: ModelRequest['body']) {
  const named = tools.flatMap((tool) => ('input_schema' in tool ? tool : []));
  const qualified = named.flatMap(({ name, description, input_schema: inputSchema }) => {
    const { serverSlug, toolSlug } = parseQualifiedToolName(name) ?? {};
    const _meta = { 'anthropic/alwaysLoad': true };
    return serverSlug ? { serverSlug, tool: { name: toolSlug, description, inputSchema, _meta } } : [];
  });
  const byServer = Map.groupBy(qualified, ({ serverSlug }) => serverSlug);
  return {
    tools: named.map(({ name }) => name).filter((name) => !parseQualifiedToolName(name)),
    mcpServers: Object.fromEntries(
      [...byServer].map(([slug, members]) => [
        slug,
        serverOf(
          slug,
          members.map(({ tool }) => tool),
        ),
      ]),
    ),
  };
}

/** What the application itself has put into a turn, without the engine's reminders: its context, then the message. */
function turnOf({ messages }: ModelRequest['body']): SDKUserMessage[] {
  // Only the last message of the request is replayed, and only its text blocks; a request without
  // messages gives an empty turn.
  const { content = [] } = messages.at(-1) ?? {};
  const texts =
    typeof content === 'string' ? [content] : content.flatMap((block) => ('text' in block ? block.text : []));
  const own = texts.filter((words) => !words.startsWith('<system-reminder>'));
  // Each text becomes a message of its own, and only the last asks for an answer. Given a context
  // and a question, the context is marked synthetic with shouldQuery false, and the question
  // starts the turn.
  return own.map((words, index) => ({
    type: 'user',
    // The engine marks what the user did not write.
    message: { role: 'user', content: words.replace(/^\[MESSAGE FROM [^\n]*\n/, '') },
    parent_tool_use_id: null,
    ...(index < own.length - 1 && { isSynthetic: true, shouldQuery: false }),
  }));
}

/**
 * One conversation with nothing around the engine, which is given the prompt, tools and messages of the application's
 * own request. Answers each turn's time to its first text, the first cold.
 */
export async function timeBareEngine(
  home: string,
  modelUrl: string,
  { body }: ModelRequest,
  turns: number,
): Promise<number[]> {
  // Object mode is needed because whole messages are written, not bytes. The stream is also the
  // async iterable that query reads its input from.
  const prompt = new PassThrough({ objectMode: true });
  const times: number[] = [];
  let sentAt: number | undefined;

  function send(): void {
    sentAt = performance.now();
    for (const message of turnOf(body)) prompt.write(message);
  }

  // The first turn is sent before the engine is started, so the engine's start counts in the first
  // time. The stream holds the messages until they are read.
  send();
  const env = cleanEnvironment(home, {
    ANTHROPIC_BASE_URL: modelUrl,
    ANTHROPIC_API_KEY: SCRIPTED_API_KEY,
    CLAUDE_CONFIG_DIR: join(home, 'bare-engine'),
    DISABLE_GROWTHBOOK: '1',
    ENABLE_TOOL_SEARCH: '1',
  });
  const systemPrompt = typeof body.system === 'string' ? body.system : body.system?.at(-1)?.text;
  const options = {
    cwd: home,
    env,
    model: body.model,
    systemPrompt,
    includePartialMessages: true,
    ...toolsOf(body),
  };
  for await (const message of query({ prompt, options })) {
    // Later deltas of the same turn find sentAt cleared and are passed over, so a turn adds one
    // time at most.
    if (sentAt !== undefined && isText(message)) {
      times.push(performance.now() - sentAt);
      sentAt = undefined;
    }
    // A turn's context can have a result of its own.
    if (message.type !== 'result' || sentAt !== undefined) continue;
    // With two turns, the first result finds one time and sends again; the second finds two and
    // ends the input, which lets the query and this loop finish.
    if (times.length < turns) send();
    else prompt.end();
  }
  if (times.length < turns) throw new Error('The bare engine ended a turn without text');
  return times;
}
