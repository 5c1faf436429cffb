import { once } from 'node:events';
import { tryParseJson } from '@ostral/core/json/try-parse-json';
import { WebSocket } from 'ws';
import { z } from 'zod';

const OPEN_TIMEOUT_MS = 3000;

const frameSchema = z.object({
  id: z.number().optional(),
  method: z.string().optional(),
  params: z.unknown().optional(),
  sessionId: z.string().optional(),
  result: z.unknown().optional(),
  error: z.object({ code: z.number(), message: z.string() }).optional(),
});

interface ConnectionListeners {
  onEvent(method: string, params: unknown, sessionId?: string): void;
  onLost(): void;
}

/** A browser-level DevTools protocol connection. */
export class DevtoolsConnection {
  private readonly socket: WebSocket;
  private readonly waiting = new Map<number, (error?: Error, result?: unknown) => void>();
  private nextId = 1;
  private isClosed = false;

  constructor(
    url: URL,
    private readonly listeners: ConnectionListeners,
  ) {
    this.socket = new WebSocket(url, { handshakeTimeout: OPEN_TIMEOUT_MS });
    this.socket.on('message', (data) => this.receive(data.toString()));
    // An error is followed by the close.
    this.socket.on('error', () => undefined);
    this.socket.on('close', () => {
      for (const settle of this.waiting.values()) settle(new Error('CDP connection closed'));
      this.waiting.clear();
      if (!this.isClosed) listeners.onLost();
    });
  }

  async opened(): Promise<void> {
    await once(this.socket, 'open').catch((cause: unknown) => {
      throw new Error('WebSocket failed to open', { cause });
    });
  }

  send(method: string, params: object, sessionId?: string): Promise<unknown> {
    const id = this.nextId++;
    return new Promise((resolve, reject) => {
      this.waiting.set(id, (error, result) => (error ? reject(error) : resolve(result)));
      this.socket.send(
        JSON.stringify({ id, method, params, sessionId }),
        (error) => error && this.settle(id, error),
      );
    });
  }

  close(): void {
    this.isClosed = true;
    this.socket.terminate();
  }

  private settle(id: number, error?: Error, result?: unknown): void {
    this.waiting.get(id)?.(error, result);
    this.waiting.delete(id);
  }

  private receive(text: string): void {
    const { id, method, params, sessionId, result, error } =
      frameSchema.safeParse(tryParseJson(text)).data ?? {};
    if (id !== undefined) this.settle(id, error && new Error(`${error.code}: ${error.message}`), result);
    else if (method) this.listeners.onEvent(method, params, sessionId);
  }
}
