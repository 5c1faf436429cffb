/*
 * Stands between an agent and the tool server and decides for each line whether to send it on,
 * hold it, answer it or refuse it. A line first passes the general policy; the rules about pages
 * follow in `forward`, since they need a running server that knows its tabs. The first tool call
 * starts a launch, calls that arrive meanwhile queue behind it, and `release` sends or fails them
 * in order. `server` and `pendingCalls` together hold this state, so ask `readyServer` whether
 * lines may be sent on.
 */
import { readFileSync } from 'node:fs';
import { parseJsonObject } from '@ostral/core/json/parse-json-object';
import { CONNECTION_LOST, DevtoolsServer } from './devtools-server';
import { expectsAnswer, type Message, PROTOCOL_VERSION, recordOf, toLine } from './json-rpc';
import { acquireBootstrapLock, waitForBrowser } from './launch-gates';
import { log } from './log';
import type { ProxyOptions } from './options';
import {
  applyChromeMcpProxyPolicy,
  type ChromeProxyVerdict,
  guardOwnedPageTargets,
  injectOwnedPageId,
  navigateInNewTab,
  takeCaller,
} from './rewrite';
import { TabMemory } from './tab-memory';

/** Answers from a cache until the first tool call, which starts the DevTools MCP server in the session's tabs. */
export class ChromeProxy {
  /**
   * Set while the launch still runs, so that `stop` reaches a server that is only starting.
   */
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
    // Must come before `readyServer` is read below, so that the call which notices a relaunched
    // browser is itself held for the new server.
    if (message.method === 'tools/call') this.dropServerOfEarlierBrowser();

    if (this.readyServer) this.forward(this.readyServer, line);
    else if (message.method === 'tools/call') this.hold(line);
    else if (message.method === 'notifications/cancelled') this.withdraw(message);
    else if (expectsAnswer(message)) this.toAgent(toLine({ id: message.id, ...this.cachedAnswer(message) }));
  }

  stop(signal?: NodeJS.Signals): void {
    this.server?.stop(signal);
  }

  /**
   * A server that has ended counts as none, so the next tool call launches another.
   */
  private get readyServer(): DevtoolsServer | undefined {
    return this.pendingCalls || this.server?.hasEnded ? undefined : this.server;
  }

  /** The line to send on. A refusal is answered here. */
  private admit(verdict: ChromeProxyVerdict): string | undefined {
    if (verdict.kind === 'deny') this.toAgent(toLine({ id: verdict.id, error: verdict.error }));
    return verdict.kind === 'forward' ? verdict.line : undefined;
  }

  private forward(server: DevtoolsServer, received: string): void {
    const { ownedPageIds } = server;
    const { line: call, caller } = takeCaller(received);
    const { pageId, isBorrowed } = server.placeOf(caller);
    // Navigation on a borrowed page becomes new_page before any page id is filled in; afterwards
    // it would already be aimed at the other agent's page. With page 2 owned and current, a click
    // without pageId gets 2, and one that names page 1 is refused.
    const guarded = this.admit(
      guardOwnedPageTargets(isBorrowed ? navigateInNewTab(call) : call, ownedPageIds),
    );
    const line = guarded && this.admit(injectOwnedPageId(guarded, pageId, ownedPageIds));
    if (line) server.forward(line, caller);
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
    // An address that cannot be read counts as unchanged, so a missing file does not cost the
    // session its tabs.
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
    // Set before `launch` begins, so that further calls join this queue and do not start a second
    // launch.
    this.pendingCalls = [line];
    // A failure that `launch` returns is answered call by call in `release`; one that it throws
    // goes to `onFatal`.
    this.launch().then((outcome) => this.release(outcome), this.onFatal);
  }

  /** A call that the user stopped while it waited must not run afterwards. */
  private withdraw(cancellation: Message): void {
    const { requestId } = recordOf(cancellation.params);
    // Ids are compared strictly. If the last call is withdrawn, the empty array still marks the
    // launch as running.
    this.pendingCalls = this.pendingCalls?.filter((line) => parseJsonObject(line)?.id !== requestId);
  }

  private release(outcome: DevtoolsServer | { failure: string }): void {
    const lines = this.pendingCalls ?? [];
    // Ends the launch state whatever the outcome, so after a failure the next tool call tries
    // again.
    this.pendingCalls = undefined;
    for (const line of lines) {
      const message = parseJsonObject(line) ?? {};
      if (outcome instanceof DevtoolsServer) this.forward(outcome, line);
      else if (expectsAnswer(message))
        this.toAgent(toLine({ id: message.id, error: { code: -32000, message: outcome.failure } }));
    }
  }

  private async launch(): Promise<DevtoolsServer | { failure: string }> {
    const { browserUrlFile, bootstrapLockFile, tabsFile, tabEventsFile, mainModule, serverArgs } =
      this.options;
    if (!(await waitForBrowser(browserUrlFile))) return { failure: 'Chrome browser failed to start.' };
    const releaseLock = await acquireBootstrapLock(bootstrapLockFile);
    try {
      if (mainModule) log(`Bypassing version guard: ${mainModule}`);
      // Read only once the lock is held, as the wait for it can be long and the browser may be
      // relaunched meanwhile.
      const browserUrl = this.readBrowserUrl() ?? '';
      const memory = new TabMemory(tabsFile, tabEventsFile, browserUrl);
      const server = new DevtoolsServer(serverArgs, memory, this.toAgent);
      this.server = server;
      this.browserUrl = browserUrl;
      if (await server.openSessionTab()) return server;
      this.server = undefined;
      server.stop('SIGTERM');
      return {
        failure: server.hasEnded
          ? CONNECTION_LOST
          : 'Chrome tab isolation unavailable. Will retry on next tool call.',
      };
    } finally {
      // Runs on success, failure and throw alike, since other sessions wait for this lock without
      // a time limit of their own.
      releaseLock();
    }
  }
}
