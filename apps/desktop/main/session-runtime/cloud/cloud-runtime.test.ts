/*
 * Drives the cloud runtime through its public methods and compares the events it emits. The
 * backend is a stub function, a loopback server or the local signed-in backend, depending on the
 * test. Together the cases cover decoding of the stream, stopping and continuing a session, and
 * refusals.
 */
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { startSignedInBackend } from '@ostral/testkit/local-backend';
import { readBody, startLoopbackServer } from '@ostral/testkit/loopback-server';
import { expect, onTestFinished, test } from 'vitest';
import { CloudClaudeAgentRuntime } from './cloud-runtime';

const RUNNING = { type: 'session_state', state: 'running' };
const IDLE = { type: 'session_state', state: 'idle' };
const data = (frame: object) => `data: ${JSON.stringify(frame)}\n\n`;
/**
 * The image block in front checks that blocks without text are skipped.
 */
const message = (text: string) =>
  data({ type: 'agent.message', content: [{ type: 'image' }, { type: 'text', text }] });

function observe(backendFetch: BackendFetch) {
  const runtime = new CloudClaudeAgentRuntime({ backendFetch });
  const events: AgentEvent[] = [];
  runtime.onEvent = (event) => events.push(event);
  return { runtime, events };
}

test('relays a stream that arrives byte by byte', async () => {
  // Three of these blocks must leave no event: the tool call without a name, the error whose data
  // is not JSON, and the last message, which lacks its closing blank line. The usage frame is
  // spread over two `data:` lines that have to be joined before parsing.
  const stream = [
    data({ type: 'agent.tool_use', name: 'bash' }),
    data({ type: 'agent.tool_use' }),
    message('Grüße'),
    'data: {"type": "span.model_request_end",\ndata: "model_usage": {}}\n\n',
    'event: error\ndata: not json\n\n',
    `event: error\n${data({})}`,
    data({ type: 'session.error' }),
    message('unfinished').trimEnd(),
  ].join('');
  // One byte per chunk splits the two-byte letters ü and ß, so the text survives only if the
  // decoder holds partial characters between chunks.
  const bytes = [...Buffer.from(stream)].map((byte) => Uint8Array.of(byte));
  const { runtime, events } = observe(async (_path, init) =>
    init?.method === 'POST'
      ? Response.json({ anthropicSessionId: 's' })
      : new Response(ReadableStream.from(bytes)),
  );

  await runtime.send('Hi', [], { userMessageUuid: 'u' });
  expect(events).toEqual([
    { type: 'user_message_received', uuid: 'u' },
    RUNNING,
    { type: 'tool_start', toolName: 'bash', toolUseId: 'bash', input: {} },
    { type: 'tool_result', toolName: 'bash', toolUseId: 'bash', result: '', isError: false },
    { type: 'text_complete', text: 'Grüße' },
    { type: 'usage_update', usage: { inputTokens: 0 } },
    { type: 'error', message: 'thin-cloud stream error' },
    { type: 'error', message: 'cloud session error: unknown' },
    IDLE,
  ]);
});

test('a stop ends the turn without an error, and the next turn continues the cloud session', async () => {
  const posted: unknown[] = [];
  const server = await startLoopbackServer(async (request, response) => {
    // This response is never ended, so only the abort can finish the turn.
    if (request.method === 'GET') return void response.write(message('Working'));
    posted.push(JSON.parse(String(await readBody(request))));
    response.end('{"anthropicSessionId":"s/1"}');
  });
  onTestFinished(() => server.close());
  const { runtime, events } = observe((path, init) => fetch(server.url + path, init));
  // The stop comes from inside an event handler, while `send` is still reading the stream.
  runtime.onEvent = (event) => {
    events.push(event);
    if (event.type === 'text_complete') runtime.forceAbort();
  };

  await runtime.send('One');
  expect(events).toEqual([RUNNING, { type: 'text_complete', text: 'Working' }, IDLE]);
  // `mayCallModel` holds this turn back until the next round of the event loop, so the abort below
  // arrives before anything is posted.
  const early = runtime.send('Never mind', [], {
    userMessageUuid: 'u',
    mayCallModel: new Promise(setImmediate),
  });
  runtime.forceAbort();
  await early;
  await runtime.send('Two');
  // "Never mind" is absent because it was stopped in time. The first post has no session id, and
  // the later one carries the id from the first answer.
  expect(posted).toEqual([{ text: 'One' }, { text: 'Two', anthropicSessionId: 's/1' }]);
});

test('says that the local backend has no cloud sessions, and refuses a send once disposed', async () => {
  const { runtime, events } = observe((await startSignedInBackend()).fetch);
  await runtime.send('Hi');
  runtime.dispose();
  await runtime.send('Hi');
  // The second send adds a lone error, with no running or idle state, because no turn was begun.
  expect(events).toEqual([
    RUNNING,
    {
      type: 'error',
      message: expect.stringContaining('(HTTP 501): A cloud session needs the hosted service'),
    },
    IDLE,
    { type: 'error', message: 'thin-cloud runtime: disposed' },
  ]);
});
