import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import { isRecord } from '@ostral/core/json/is-record';
import { parseJsonObject } from '@ostral/core/json/parse-json-object';
import { type WebSocket, WebSocketServer } from 'ws';

interface Client {
  socket: WebSocket;
  /** The client's own session with the browser, which it does not know of. */
  rootSessionId: string;
  /** Unless it sees every tab. */
  view?: TabView;
}

/** What one session's programs see of the browser. */
interface TabView {
  tabIds: Set<unknown>;
  /** How many new tabs it is waiting for. */
  opening: number;
  /** The announcements of the tabs that it does not see, by tab. */
  withheld: Map<unknown, { client: Client; message: Message }>;
}

type Message = Record<string, unknown>;

/**
 * Serves a browser's debugging pipe to several programs, each of which finds the browser as if it were alone with it.
 * A debugging port of the browser's own would let in every user of the machine. This address is a secret.
 * With "?session=" in it, it shows only the tabs that were opened through it or for it, and those that they open. A
 * server that starts waits for each page it sees, and one that is busy or shows a dialog never answers.
 */
export class DevtoolsRelay {
  readonly webSocketUrl: URL;
  private readonly calls = new Map<number, (answer: Message) => void>();
  private readonly clientOfSession = new Map<unknown, Client>();
  private readonly views = new Map<string, TabView>();
  private readonly unfinished: string[] = [];
  private lastId = 0;

  private constructor(
    private readonly server: WebSocketServer,
    path: string,
    private readonly output: Writable,
    input: Readable,
  ) {
    const address = server.address();
    const port = isRecord(address) ? address.port : undefined;
    this.webSocketUrl = new URL(`ws://127.0.0.1:${port}${path}`);
    server.on('connection', (socket, { url = '' }) =>
      this.admit(socket, new URL(url, this.webSocketUrl).searchParams.get('session')),
    );
    input.setEncoding('utf8').on('data', (text: string) => this.read(text));
    // Nothing reaches the browser any more, and the clients must hear of it.
    input.on('close', () => this.close());
    for (const stream of [input, output]) stream.on('error', () => this.close());
  }

  static async start(output: Writable, input: Readable): Promise<DevtoolsRelay> {
    const path = `/devtools/browser/${randomBytes(32).toString('hex')}`;
    const server = new WebSocketServer({ host: '127.0.0.1', port: 0, path, maxPayload: 2 ** 30 });
    await once(server, 'listening');
    return new DevtoolsRelay(server, path, output, input);
  }

  /** Resolves once the browser answers. */
  async ready(): Promise<void> {
    await this.call({ method: 'Browser.getVersion' });
  }

  /** Has the browser save its profile and leave. At a signal it would drop the sign-ins of the last half minute. */
  closeBrowser(): void {
    void this.call({ method: 'Browser.close' });
  }

  /** To whoever sees the tab that opened it. */
  showOpened(tabId: string, openerTabId: string): void {
    for (const [session, { tabIds }] of this.views) if (tabIds.has(openerTabId)) this.showTo(session, tabId);
  }

  showTo(session: string, tabId: string): void {
    const { tabIds, withheld } = this.viewOf(session);
    tabIds.add(tabId);
    const announcement = withheld.get(tabId);
    withheld.delete(tabId);
    if (announcement) this.send(announcement.client, announcement.message);
  }

  close(): void {
    this.server.close();
    for (const socket of this.server.clients) socket.terminate();
  }

  private post(message: Message, onAnswer: (answer: Message) => void): void {
    const id = ++this.lastId;
    this.calls.set(id, onAnswer);
    this.output.write(`${JSON.stringify({ ...message, id })}\0`);
  }

  private call(message: Message): Promise<Message> {
    return new Promise((resolve) => this.post(message, resolve));
  }

  private viewOf(session: string): TabView {
    const view = this.views.get(session) ?? { tabIds: new Set(), opening: 0, withheld: new Map() };
    this.views.set(session, view);
    return view;
  }

  private admit(socket: WebSocket, session: string | null): void {
    const client = this.call({ method: 'Target.attachToBrowserTarget' }).then(({ result }) => {
      const rootSessionId = String(isRecord(result) && result.sessionId);
      const admitted = { socket, rootSessionId, ...(session && { view: this.viewOf(session) }) };
      this.clientOfSession.set(rootSessionId, admitted);
      return admitted;
    });
    // An error is followed by the close.
    socket.on('error', () => undefined);
    socket.on('message', async (data) => this.forward(await client, parseJsonObject(data.toString())));
    socket.on('close', async () => {
      const { rootSessionId: sessionId } = await client;
      for (const [id, { socket: owner }] of this.clientOfSession)
        if (owner === socket) this.clientOfSession.delete(id);
      void this.call({ method: 'Target.detachFromTarget', params: { sessionId } });
    });
  }

  /** The answer goes out at once, so that it keeps its place among the events. */
  private forward(client: Client, message: Message | undefined): void {
    if (!message) return;
    const viewOfNewTab = message.method === 'Target.createTarget' ? client.view : undefined;
    if (viewOfNewTab) viewOfNewTab.opening++;
    this.post({ ...message, sessionId: message.sessionId ?? client.rootSessionId }, (answer) => {
      if (viewOfNewTab) viewOfNewTab.opening--;
      this.send(client, { ...answer, id: message.id });
    });
  }

  private send({ socket, rootSessionId }: Client, message: Message): void {
    const sessionId = message.sessionId === rootSessionId ? undefined : message.sessionId;
    if (socket.readyState === socket.OPEN) socket.send(JSON.stringify({ ...message, sessionId }));
  }

  /** Each message ends with a zero byte. */
  private read(text: string): void {
    const [first = '', ...others] = text.split('\0');
    this.unfinished.push(first);
    for (const next of others) {
      const message = parseJsonObject(this.unfinished.splice(0).join(''));
      this.unfinished.push(next);
      if (message) this.dispatch(message);
    }
  }

  private dispatch(message: Message): void {
    const { id, method, sessionId, params } = message;
    if (typeof id === 'number') {
      this.calls.get(id)?.(message);
      this.calls.delete(id);
      return;
    }
    const client = this.clientOfSession.get(sessionId);
    if (!client) return;
    const child = isRecord(params) ? params.sessionId : undefined;
    if (method === 'Target.attachedToTarget') {
      this.clientOfSession.set(child, client);
      if (this.withhold(client, message)) return;
    }
    if (method === 'Target.detachedFromTarget') this.clientOfSession.delete(child);
    this.send(client, message);
  }

  private withhold(client: Client, message: Message): boolean {
    const { view } = client;
    const { targetInfo, sessionId } = isRecord(message.params) ? message.params : {};
    if (!view || !isRecord(targetInfo) || targetInfo.type !== 'tab') return false;
    const { targetId } = targetInfo;
    if (view.opening > 0) view.tabIds.add(targetId);
    if (view.tabIds.has(targetId)) return false;
    view.withheld.set(targetId, { client, message });
    // A new tab waits for everybody who was told of it.
    void this.call({ method: 'Runtime.runIfWaitingForDebugger', sessionId });
    return true;
  }
}
