/*
 * Checks that the instructions for an agent do not mention a tool that it lacks. It plays one turn
 * in each of six kinds of chat against a scripted model and keeps the request that the model
 * received. From that request it reads the tools on offer and the text written by the application.
 * A tool name that occurs in the text of one kind, but is offered only in another, is an error.
 */
import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { HEARTBEAT_SESSION_LABEL } from '@ostral/core/heartbeat/heartbeat-session';
import type { ModelRequest } from '@ostral/testkit/scripted-model';
import { expect, test, vi } from 'vitest';
import { DEFAULT_PROMPT, TASKS_PROMPT } from '../../../local-backend/src/heartbeat/default-prompts';
import { connectActionCards } from '../action-cards/connect-action-cards';
import { createActionCardIntegrationRegistry } from '../action-cards/integrations/registry';
import { AutomationService } from '../automations/automation-service';
import { FilesService } from '../files/files-service';
import { SessionJanitor } from '../sessions/janitor/session-janitor';
import { startTasks } from '../tasks/tasks.fixture';

/**
 * The lazy match stops at the first double underscore after the server, so `mcp__server__a__b`
 * becomes `a__b`.
 */
const shortName = (tool: string) => tool.replace(/^mcp__.+?__/, '');

/** Those in the request, and those that it lists for the tool search. */
function offeredTools({ body, raw }: ModelRequest): Set<string> {
  const names = body.tools?.flatMap((tool) => ('name' in tool ? tool.name : [])) ?? [];
  // `raw` is JSON text, where a line break is a backslash followed by an n, so the pattern and the
  // split look for these two characters. The split yields an empty first entry, which is harmless
  // because no word in the comparison is empty.
  const deferred = /calling them:((?:\\n\w[\w-]*)+)/.exec(raw)?.[1]?.split('\\n') ?? [];
  // Full and short names both count as offered, since a text may use either.
  return new Set([...names, ...deferred].flatMap((name) => [name, shortName(name)]));
}

/** All that the application itself tells the agent: its part of the system prompt, the context and its tools. */
function instructionOf({ body }: ModelRequest): string {
  const system = JSON.stringify(body.system);
  // Keeps what follows the last marker, or all the messages when there is none.
  const [messages = ''] = JSON.stringify(body.messages).split('[MESSAGE FROM NON-USER SOURCE').slice(-1);
  // Built-in tools are left out, as their descriptions are not the application's own text.
  const tools = body.tools?.filter((tool) => 'name' in tool && tool.name.startsWith('mcp__'));
  return system.slice(system.indexOf('<prompt_module')) + messages + JSON.stringify(tools);
}

test('what each kind of chat is told names only tools that are offered there', async () => {
  const app = await startTasks();
  const { manager, backend, backendFetch } = app;
  const { authProvider } = manager.context.services;
  if (!authProvider) throw new Error('The fixture is signed in');
  const broadcastInvalidation = () => {};
  connectActionCards(manager, {
    integrations: createActionCardIntegrationRegistry(backendFetch),
    backendUrl: backend.url,
    backendFetch,
    authProvider,
    broadcastInvalidation,
    waitForSessions: async () => {},
  });
  manager.connect({
    filesService: new FilesService(backendFetch),
    automationService: new AutomationService({
      sessionManager: manager,
      sessionJanitor: new SessionJanitor(manager),
      broadcastInvalidation,
      broadcastEnabledChange: () => {},
    }),
  });

  const seen = new Map<string, ModelRequest>();
  async function run(kind: string, options?: object, send?: object) {
    // A fresh session for each kind, so that no earlier turn adds to its messages.
    const session = await app.create(options);
    await app.turn(session, 'Go', send);
    const request = app.model.turns.at(-1);
    if (request) seen.set(kind, request);
  }
  const unattended = { unattended: true, internalCaller: true };
  // The prompt of a sweep travels in a context block, while the message itself is the same `Go` as
  // in the other kinds.
  const sweep = (prompt: string) => ({
    ...unattended,
    modelContextBlocks: [createOstralContextBlock('heartbeat', prompt)],
  });
  const heartbeat = { label: HEARTBEAT_SESSION_LABEL, hidden: true };

  await run('chat with Tasks');
  await run('task', { todoTaskId: (await app.addTask('Book the venue')).id });
  await run('sweep with Tasks', heartbeat, sweep(TASKS_PROMPT));
  // The runs above have Tasks and those below do not, so their order matters. Without both halves,
  // no kind would lack the tools for Tasks, and naming them in the wrong place would go unnoticed.
  vi.stubEnv('OSTRAL_TASKS_ALPHA', '');
  await run('chat');
  await run('automation', undefined, unattended);
  await run('sweep', heartbeat, sweep(DEFAULT_PROMPT));

  // Only names offered in at least one kind are known as tools. Other words in a text, including a
  // tool that no kind offers, pass as ordinary ones.
  const everyTool = new Set([...seen.values()].flatMap((request) => [...offeredTools(request)]));
  const missing = [...seen].map(([kind, request]) => {
    const offered = offeredTools(request);
    const words = new Set(instructionOf(request).match(/\w+/g));
    // If the plain chat named a tool `x` that only the chat with Tasks offers, its entry would be
    // `['chat', ['x']]`.
    return [kind, [...words].filter((word) => everyTool.has(word) && !offered.has(word))];
  });
  // Comparing whole objects makes a failure show the kinds and the tool names at once.
  expect(Object.fromEntries(missing)).toEqual(Object.fromEntries([...seen.keys()].map((kind) => [kind, []])));
});
