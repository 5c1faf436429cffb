/*
 * Connects tests to session tools, from a hand-made list up to a full session on a real local
 * backend. A scope's session id ties the registered callbacks to the server built for it, and the
 * opened session carries both the scope's fields and the tool client. For outgoing calls, one
 * loopback server plays all the upstreams: a test queues answers on it and reads from `seen` what
 * the backend sent.
 */
import { randomUUID } from 'node:crypto';
import { createSdkMcpServer, type SdkTool } from '@ostral/claude-agent-sdk/tools';
import { startSignedInBackend } from '@ostral/testkit/local-backend';
import { readBody, startLoopbackServer } from '@ostral/testkit/loopback-server';
import { tempDir } from '@ostral/testkit/temp-dir';
import { connectToolServer } from '@ostral/testkit/tool-client';
import { onTestFinished } from 'vitest';
import {
  registerSessionScopedToolCallbacks,
  type SessionScopedToolCallbacks,
} from './session-scoped-tool-callbacks';
import { createSessionScopedTools } from './session-scoped-tools';

/**
 * Callbacks are registered by session id, so a random one keeps tests from meeting each other's.
 */
export function newScope(workspaceRootPath = tempDir()) {
  return { sessionId: `session-${randomUUID()}`, workspaceRootPath, workspaceId: 'workspace' };
}

export function connectTools(tools: SdkTool[]) {
  return connectToolServer(createSdkMcpServer({ name: 'test', tools }));
}

export async function openSession(callbacks: SessionScopedToolCallbacks = {}, scope = newScope()) {
  const { sessionId, workspaceRootPath, workspaceId } = scope;
  registerSessionScopedToolCallbacks(sessionId, callbacks);
  return {
    ...scope,
    ...(await connectToolServer(createSessionScopedTools(sessionId, workspaceRootPath, workspaceId))),
  };
}

/** An outside service that gives the queued answers in turn, and then repeats the last. */
export async function startUpstream() {
  const seen: { path?: string; key?: string; body: unknown }[] = [];
  let answers: unknown[] = [{}];
  const server = await startLoopbackServer(async (request, response) => {
    const text = (await readBody(request)).toString();
    const body: unknown = request.headers['content-type'] === 'application/json' ? JSON.parse(text) : text;
    seen.push({ path: request.url, key: request.headers.authorization, body });
    // After `answer(a, b)` the first request removes `a`; `b` is then alone and stays for all
    // later ones.
    const answer = answers.length > 1 ? answers.shift() : answers[0];
    // The body of a `Response` can be read only once, so a repeated answer has to be read from a
    // clone.
    if (answer instanceof Response) response.writeHead(answer.status).end(await answer.clone().text());
    else response.end(JSON.stringify(answer));
  });
  // Vitest accepts this hook only while a test runs, so the upstream must be started inside one.
  onTestFinished(server.close);
  function answer(...next: unknown[]) {
    answers = next;
  }
  return { url: server.url, seen, answer };
}

/** A session on the real local backend, all of whose outside services are one stand-in. */
export async function openEgressSession() {
  const upstream = await startUpstream();
  const backend = await startSignedInBackend({ env: { UPSTREAM_KEY: 'upstream-key' } });
  const entry = { url: upstream.url, keyVariable: 'UPSTREAM_KEY' };
  backend.setUpstreams({ research: entry, images: entry, speech: entry, calls: entry });
  return { upstream, backend, ...(await openSession({ backendFetch: backend.fetch })) };
}
