import { setTimeout as sleep } from 'node:timers/promises';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { stripTrailingSlashes } from '@ostral/core/links/strip-trailing-slashes';
import { jsonRequest } from '../backend/api-client';
import { type DesktopBridgeEnvelope, routeEnvelopeFrames } from './desktop-relay';
import { type HostedResources, ResourceServers } from './resource-servers';

interface ResourceBridgeOptions {
  backendBaseUrl: string;
  workspaceId: string;
  fetchImpl(url: string, init: RequestInit): Promise<Response>;
  resources: HostedResources;
  log(line: string): void;
  reconnectDelayMs?: number;
}

export interface ResourceBridge {
  stop(): void;
}

/** Lets the backend use MCP servers on this machine. The servers keep their state across reconnects. */
export function startDesktopResourceBridge(options: ResourceBridgeOptions): ResourceBridge {
  const { backendBaseUrl, workspaceId, fetchImpl, resources, log, reconnectDelayMs = 1000 } = options;
  const base = `${stripTrailingSlashes(backendBaseUrl)}/desktop-bridge/${workspaceId}`;
  const stopping = new AbortController();
  const { signal } = stopping;
  const servers = new ResourceServers(resources, postResponse, log);

  function postResponse(envelope: DesktopBridgeEnvelope): void {
    fetchImpl(`${base}/response`, jsonRequest('POST', envelope))
      .then((response) => response.body?.cancel())
      .catch((error: unknown) =>
        log(`[bridge] response POST failed (resource=${envelope.resource}): ${toErrorMessage(error)}`),
      );
  }

  async function relayStream(): Promise<void> {
    log(`[bridge] connecting SSE → ${base}/connect`);
    const response = await fetchImpl(`${base}/connect`, { headers: { accept: 'text/event-stream' }, signal });
    if (!response.ok || !response.body) {
      log(`[bridge] connect failed HTTP ${response.status}`);
      if (response.status === 404) {
        log('[bridge] this backend has no bridge — not asking again');
        stopping.abort();
      }
      return response.body?.cancel();
    }
    log('[bridge] SSE connected');
    const feed = routeEnvelopeFrames((envelope) => servers.deliver(envelope));
    for await (const text of response.body.pipeThrough(new TextDecoderStream()))
      if (!signal.aborted) feed(text);
    log('[bridge] SSE stream ended');
  }

  async function keepConnected(): Promise<void> {
    while (!signal.aborted) {
      try {
        await relayStream();
      } catch (error) {
        if (!signal.aborted) log(`[bridge] SSE error: ${toErrorMessage(error)}`);
      }
      await sleep(reconnectDelayMs, undefined, { signal }).catch(() => undefined);
    }
  }

  void keepConnected();
  return {
    stop() {
      stopping.abort();
      servers.stop();
    },
  };
}
