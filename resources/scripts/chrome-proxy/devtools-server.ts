import { spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { parseJsonObject } from '@ostral/core/json/parse-json-object';
import { DEVTOOLS_MCP_ENV } from '@ostral/shared/chrome/lease-files';
import { expectsAnswer, type Message, PROTOCOL_VERSION, recordOf, toLine, toolCall } from './json-rpc';
import { log } from './log';
import { extractPages, extractSelectedPage, sanitizeChromeToolsList, scopePagesResponse } from './rewrite';

const HANDSHAKE_TIMEOUT_MS = 10_000;
const INJECT_ID = 900_000;

export const CONNECTION_LOST = 'Chrome browser connection lost. Will retry on next tool call.';

/** One run of the DevTools MCP server. Page ids mean something only within a run, so they end with it. */
export class DevtoolsServer {
  readonly ownedPageIds = new Set<number>();
  /** As the server last reported it, whether the page is owned or not. */
  selectedPage?: { id: number; label?: string };
  hasEnded = false;

  private readonly child;
  /** The proxy's own calls, whose answers never reach the agent. */
  private readonly ownCalls = new Map<unknown, (answer: Message) => void>();
  private readonly agentCalls = new Map<unknown, Message>();

  constructor(
    args: string[],
    private readonly toAgent: (line: string) => void,
  ) {
    this.child = spawn(process.execPath, args, {
      env: { ...process.env, ...DEVTOOLS_MCP_ENV },
      stdio: ['pipe', 'pipe', 'inherit'],
      windowsHide: true,
    });
    createInterface({ input: this.child.stdout }).on('line', (line) => this.receive(line));
    // A write to a dead child is dealt with when it closes.
    this.child.stdin.on('error', () => undefined);
    this.child.on('error', (error) => this.end(`Child error: ${error.message}`));
    this.child.on('close', (code) => this.end(`Child exited (code ${code})`));
  }

  /** Whether the session has a tab of its own. Without one the server must not be used. */
  async openSessionTab(): Promise<boolean> {
    const answer = await withDeadline(this.handshake(), HANDSHAKE_TIMEOUT_MS);
    this.selectedPage = answer && extractSelectedPage(answer);
    if (this.selectedPage) {
      this.ownedPageIds.add(this.selectedPage.id);
      log(`Tab created (id=${this.selectedPage.id}) — ready`);
    } else if (answer)
      log(`Tab injection failed (error=${Boolean(answer.error)}) — tearing down for respawn`);
    else log('WARNING: child handshake timed out — tearing down for respawn');
    return this.selectedPage !== undefined;
  }

  /** Always settles: with an error answer when the server ends first. */
  call(id: string | number, request: Message): Promise<Message> {
    if (this.hasEnded) return Promise.resolve({ error: { message: 'Chrome browser connection lost.' } });
    return new Promise((resolve) => {
      this.ownCalls.set(id, resolve);
      this.write(toLine({ id, ...request }));
    });
  }

  forward(line: string): void {
    const message = parseJsonObject(line);
    if (message && expectsAnswer(message)) this.agentCalls.set(message.id, message);
    this.write(line);
  }

  stop(signal?: NodeJS.Signals): void {
    if (signal) this.child.kill(signal);
    else this.child.stdin.end();
  }

  private async handshake(): Promise<Message> {
    await this.call(1, {
      method: 'initialize',
      params: {
        protocolVersion: PROTOCOL_VERSION,
        capabilities: {},
        clientInfo: { name: 'ostral', version: '1.0' },
      },
    });
    this.write(toLine({ method: 'notifications/initialized' }));
    return this.call(INJECT_ID, toolCall('new_page', { url: 'about:blank', background: true }));
  }

  private write(line: string): void {
    this.child.stdin.write(`${line}\n`);
  }

  private receive(line: string): void {
    const message = parseJsonObject(line);
    if (!message || message.method !== undefined) {
      this.toAgent(line);
      return;
    }
    const settle = this.ownCalls.get(message.id);
    this.ownCalls.delete(message.id);
    if (settle) settle(message);
    else this.toAgent(JSON.stringify(this.prepareAnswer(message)));
  }

  private prepareAnswer(answer: Message): Message {
    const request = this.agentCalls.get(answer.id);
    this.agentCalls.delete(answer.id);
    if (request?.method === 'tools/list')
      return { ...answer, result: sanitizeChromeToolsList(answer.result) };

    const selected = extractSelectedPage(answer);
    if (selected && recordOf(request?.params).name === 'new_page') this.ownedPageIds.add(selected.id);
    if (selected) this.selectedPage = { id: selected.id, label: selected.label ?? this.selectedPage?.label };
    const pages = extractPages(answer);
    for (const owned of this.ownedPageIds) {
      if (pages && !pages.some(({ id }) => id === owned)) this.ownedPageIds.delete(owned);
    }
    return scopePagesResponse(answer, this.ownedPageIds);
  }

  private end(reason: string): void {
    if (this.hasEnded) return;
    this.hasEnded = true;
    log(`${reason} — will respawn on next tool call`);
    for (const settle of this.ownCalls.values())
      settle({ error: { message: 'Chrome browser connection lost.' } });
    if (this.agentCalls.size > 0) log(`Draining ${this.agentCalls.size} pending call(s) after child exit`);
    // An unanswered call would hold the agent's turn for good.
    for (const id of this.agentCalls.keys())
      this.toAgent(toLine({ id, error: { code: -32000, message: CONNECTION_LOST } }));
  }
}
