/*
 * Turns the browser's debugging pipe into promises and events. A command goes from a Session to
 * #call, which numbers and writes it; #read cuts the incoming text into messages, and #dispatch
 * settles the call with that id or emits the event on its session. The root session speaks to the
 * browser and attach adds one for a target, all drawing ids from one counter. When the pipe or a
 * target goes, its pending calls are rejected so that no caller is left waiting.
 */
import type { Readable, Writable } from 'node:stream';
import { Emitter } from '../emitter';
import type { Commands, ProtocolEvents } from './protocol';

/**
 * An answer has an id with a result or an error, an event has a method with params. Messages of
 * the root session carry no sessionId.
 */
interface Incoming {
  id?: number;
  sessionId?: string;
  result?: unknown;
  error?: { message: string };
  method?: keyof ProtocolEvents;
  params?: unknown;
}

/** The conversation with the browser itself, or with one of its pages. */
export class Session extends Emitter<ProtocolEvents> {
  constructor(private readonly call: (method: string, params: unknown) => Promise<unknown>) {
    super();
  }

  send<Method extends keyof Commands>(method: Method, ...[params]: Parameters<Commands[Method]>) {
    return this.call(method, params) as Promise<ReturnType<Commands[Method]>>;
  }

  /** For a command that fails only when its page or window has gone, and then no longer matters. */
  post<Method extends keyof Commands>(method: Method, ...params: Parameters<Commands[Method]>): void {
    this.send(method, ...params).catch(() => {});
  }
}

/** The DevTools protocol over the browser's debugging pipe: JSON messages, each ended by a zero byte. */
export class DevToolsPipe {
  readonly root = new Session((method, params) => this.#call(method, params));
  readonly #sessions = new Map<string, Session>();
  /**
   * The sessionId is kept with each call so that a page that closes fails its own calls and no
   * others.
   */
  readonly #pending = new Map<number, PromiseWithResolvers<unknown> & { sessionId?: string }>();
  #lastId = 0;
  #partial = '';
  #closed = false;

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    // Decoding in the stream keeps a character whole when its bytes arrive in two chunks.
    input.setEncoding('utf8').on('data', (text: string) => this.#read(text));
    for (const stream of [input, output]) stream.on('error', () => this.#close());
    input.on('close', () => this.#close());
    this.root.on('Target.detachedFromTarget', ({ sessionId }) => {
      this.#sessions.delete(sessionId);
      this.#failPending('The page has closed', sessionId);
    });
  }

  async attach(targetId: string): Promise<Session> {
    const { sessionId } = await this.root.send('Target.attachToTarget', { targetId, flatten: true });
    const session = new Session((method, params) => this.#call(method, params, sessionId));
    this.#sessions.set(sessionId, session);
    return session;
  }

  #call(method: string, params: unknown, sessionId?: string): Promise<unknown> {
    if (this.#closed) return Promise.reject(new Error('The browser has closed'));
    const id = ++this.#lastId;
    const answer = { ...Promise.withResolvers<unknown>(), sessionId };
    this.#pending.set(id, answer);
    this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    return answer.promise;
  }

  #read(text: string): void {
    const pieces = text.split('\0');
    const unfinished = pieces.pop() ?? '';
    for (const piece of pieces) {
      // Chunks need not end where messages do. After "ab", the chunk "c\0d" gives the piece "c"
      // and the rest "d": "abc" is parsed, and "d" waits for the next chunk.
      const message: Incoming = JSON.parse(this.#partial + piece);
      this.#partial = '';
      this.#dispatch(message);
    }
    this.#partial += unfinished;
  }

  #dispatch({ id, sessionId, result, error, method, params }: Incoming): void {
    if (method) {
      // An event for a session that is not in the map, such as one already detached, is dropped.
      const session = sessionId ? this.#sessions.get(sessionId) : this.root;
      session?.emit(method, ...([params] as ProtocolEvents[typeof method]));
    } else if (id !== undefined) {
      if (error) this.#pending.get(id)?.reject(new Error(error.message));
      else this.#pending.get(id)?.resolve(result);
      this.#pending.delete(id);
    }
  }

  #close(): void {
    this.#closed = true;
    this.#failPending('The browser has closed');
  }

  #failPending(reason: string, sessionId?: string): void {
    for (const [id, call] of this.#pending) {
      // Without a sessionId nothing is skipped and all pending calls fail, those of the root
      // session included.
      if (sessionId && call.sessionId !== sessionId) continue;
      call.reject(new Error(reason));
      this.#pending.delete(id);
    }
  }
}
