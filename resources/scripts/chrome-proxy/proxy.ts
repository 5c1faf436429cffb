import { readFileSync } from 'node:fs';
import { parseJsonObject } from '@ostral/core/json/parse-json-object';
import { CONNECTION_LOST, DevtoolsServer } from './devtools-server';
import { extractScreenshot, failureOf, type HostOutcome } from './host-requests';
import { expectsAnswer, type Message, PROTOCOL_VERSION, recordOf, toLine, toolCall } from './json-rpc';
import { acquireBootstrapLock, waitForBrowser } from './launch-gates';
import { log } from './log';
import type { ProxyOptions } from './options';
import {
  applyChromeMcpProxyPolicy,
  type ChromeProxyVerdict,
  guardOwnedPageTargets,
  injectOwnedPageId,
} from './rewrite';

const REAP_GRACE_MS = 300;

/** Answers from a cache until the first tool call, which starts the DevTools MCP server and opens the session's tab. */
export class ChromeProxy {
  private server?: DevtoolsServer;
  /** The address of the browser that `server` was started for. */
  private browserUrl?: string;
  /** The agent's lines that wait for the session's tab. Present exactly while a launch runs. */
  private pendingCalls?: string[];

  constructor(
    private readonly options: ProxyOptions,
    private readonly toAgent: (line: string) => void,
    private readonly onFatal: (error: unknown) => void,
  ) {}

  receive(received: string): void {
    const line = this.admit(applyChromeMcpProxyPolicy(received));
    const message = line && parseJsonObject(line);
    if (!line || !message) return;
    if (message.method === 'tools/call') this.dropServerOfEarlierBrowser();

    if (this.readyServer) this.forward(this.readyServer, line);
    else if (message.method === 'tools/call') this.hold(line);
    else if (message.method === 'notifications/cancelled') this.withdraw(message);
    else if (expectsAnswer(message)) this.toAgent(toLine({ id: message.id, ...this.cachedAnswer(message) }));
  }

  async handleHostRequest(id: string, command: unknown): Promise<HostOutcome> {
    const reject = (reason: string, error: string) => {
      log(`Host request rejected id=${id} command=${command} reason=${reason}`);
      return { ok: false, error };
    };
    if (command !== 'focus_current_page' && command !== 'capture_current_page_screenshot')
      return reject('unsupported_command', 'Unsupported Chrome host command.');
    this.dropServerOfEarlierBrowser();
    const server = this.readyServer;
    if (!server) return reject('child_not_ready', 'Chrome tab is not ready.');
    const page = server.selectedPage;
    if (!page || !server.ownedPageIds.has(page.id))
      return reject('selected_page_unavailable', 'The active Chrome tab is no longer available.');

    log(
      `Host request forwarding id=${id} command=${command} pageId=${page.id} ownedPageCount=${server.ownedPageIds.size}`,
    );
    if (command === 'focus_current_page') {
      const error = failureOf(
        await server.call(`focus-${id}`, toolCall('select_page', { pageId: page.id, bringToFront: true })),
      );
      return { ok: error === undefined, error };
    }
    const capture = (format: string) =>
      server.call(`screenshot-${id}`, toolCall('take_screenshot', { pageId: page.id, format }));
    let answer = await capture('png');
    // From 2 MB on, which one photograph on a dense display reaches, the server answers with a file's name instead.
    if (!extractScreenshot(answer) && !failureOf(answer)) answer = await capture('jpeg');
    const screenshot = extractScreenshot(answer);
    return screenshot
      ? { ok: true, screenshot: { ...screenshot, label: page.label } }
      : { ok: false, error: failureOf(answer) ?? 'Chrome screenshot result did not include an image.' };
  }

  /** Closes the session's tabs. Answers how many milliseconds to leave the server for that. */
  reapOwnedTabs(): number {
    this.dropServerOfEarlierBrowser();
    const server = this.readyServer;
    if (!server?.ownedPageIds.size) return 0;
    for (const pageId of server.ownedPageIds)
      void server.call(`reap-${pageId}`, toolCall('close_page', { pageId }));
    return REAP_GRACE_MS;
  }

  stop(signal?: NodeJS.Signals): void {
    this.server?.stop(signal);
  }

  private get readyServer(): DevtoolsServer | undefined {
    return this.pendingCalls || this.server?.hasEnded ? undefined : this.server;
  }

  /** The line to send on. A refusal is answered here. */
  private admit(verdict: ChromeProxyVerdict): string | undefined {
    if (verdict.kind === 'deny') this.toAgent(toLine({ id: verdict.id, error: verdict.error }));
    return verdict.kind === 'forward' ? verdict.line : undefined;
  }

  private forward(server: DevtoolsServer, received: string): void {
    const { ownedPageIds, selectedPage } = server;
    const guarded = this.admit(guardOwnedPageTargets(received, ownedPageIds));
    const line = guarded && this.admit(injectOwnedPageId(guarded, selectedPage?.id, ownedPageIds));
    if (line) server.forward(line);
  }

  private cachedAnswer({ method }: Message): Message {
    const { cachedTools, serverVersion: version } = this.options;
    if (method === 'tools/list') return { result: cachedTools };
    if (method !== 'initialize') return { error: { code: -32601, message: 'Method not found' } };
    const serverInfo = { name: 'chrome-devtools-mcp', version };
    return { result: { protocolVersion: PROTOCOL_VERSION, capabilities: { tools: {} }, serverInfo } };
  }

  private readBrowserUrl(): string | undefined {
    try {
      return readFileSync(this.options.browserUrlFile, 'utf8');
    } catch {
      return undefined;
    }
  }

  /** A server numbers a relaunched browser's pages from 1 again, so the ids owned so far would name other sessions' tabs. */
  private dropServerOfEarlierBrowser(): void {
    const server = this.readyServer;
    if (!server || (this.readBrowserUrl() ?? this.browserUrl) === this.browserUrl) return;
    log('Chrome was relaunched — starting over with a new tab');
    server.stop('SIGTERM');
    this.server = undefined;
  }

  private hold(line: string): void {
    if (this.pendingCalls) {
      this.pendingCalls.push(line);
      return;
    }
    log('First tools/call — spawning chrome-devtools-mcp');
    this.pendingCalls = [line];
    this.launch().then((outcome) => this.release(outcome), this.onFatal);
  }

  /** A call that the user stopped while it waited must not run afterwards. */
  private withdraw(cancellation: Message): void {
    const { requestId } = recordOf(cancellation.params);
    this.pendingCalls = this.pendingCalls?.filter((line) => parseJsonObject(line)?.id !== requestId);
  }

  private release(outcome: DevtoolsServer | { failure: string }): void {
    const lines = this.pendingCalls ?? [];
    this.pendingCalls = undefined;
    for (const line of lines) {
      const message = parseJsonObject(line) ?? {};
      if (outcome instanceof DevtoolsServer) this.forward(outcome, line);
      else if (expectsAnswer(message))
        this.toAgent(toLine({ id: message.id, error: { code: -32000, message: outcome.failure } }));
    }
  }

  private async launch(): Promise<DevtoolsServer | { failure: string }> {
    const { browserUrlFile, bootstrapLockFile, mainModule, serverArgs } = this.options;
    if (!(await waitForBrowser(browserUrlFile))) return { failure: 'Chrome browser failed to start.' };
    const releaseLock = await acquireBootstrapLock(bootstrapLockFile);
    try {
      if (mainModule) log(`Bypassing version guard: ${mainModule}`);
      const server = new DevtoolsServer(serverArgs, this.toAgent);
      this.server = server;
      this.browserUrl = this.readBrowserUrl();
      if (await server.openSessionTab()) return server;
      this.server = undefined;
      server.stop('SIGTERM');
      return {
        failure: server.hasEnded
          ? CONNECTION_LOST
          : 'Chrome tab isolation unavailable. Will retry on next tool call.',
      };
    } finally {
      releaseLock();
    }
  }
}
