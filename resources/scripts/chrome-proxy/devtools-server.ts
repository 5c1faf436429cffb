import { spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { sleep } from '@ostral/core/async/delay';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { parseJsonObject } from '@ostral/core/json/parse-json-object';
import { DEVTOOLS_MCP_ENV } from '@ostral/shared/chrome/lease-files';
import { expectsAnswer, type Message, PROTOCOL_VERSION, recordOf, toLine, toolCall } from './json-rpc';
import { log } from './log';
import {
  appendNews,
  completeListing,
  extractPages,
  extractSelectedPageId,
  sanitizeChromeToolsList,
  scopePagesResponse,
  TAB_CLOSED,
} from './rewrite';
import type { TabMemory } from './tab-memory';

/** A slow computer needs more than ten seconds. */
const HANDSHAKE_TIMEOUT_MS = 60_000;
const LISTING_TIMEOUT_MS = 3000;
const LISTING_POLL_MS = 100;

const NO_TABS = 'No tab of this chat is open any more. Call new_page to go on in a new one.';

const PAGE_SHARED =
  'The selected page belongs to the agent that started you. It and others may use it at the same time. Unless you were asked to go on in it, open its address with new_page before you click or type.';

const BROWSER_RESTARTED =
  'The browser had been closed and was started again. The pages that this chat had open before are gone, with what was typed there. Whether the last step in them went through is unknown.';

export const CONNECTION_LOST = 'Chrome browser connection lost. Will retry on next tool call.';

/** Where an agent works. */
interface Place {
  /** It may have been closed since. */
  pageId?: number;
  /** A sub-agent begins in the page of the chat's own agent, which may go on in it. */
  isBorrowed?: boolean;
  /** The sub-agent knows that. */
  isAnnounced?: boolean;
}

interface AgentCall {
  request: Message;
  caller?: string;
}

/** One run of the DevTools MCP server. Page ids mean something only within a run, so they end with it. */
export class DevtoolsServer {
  readonly ownedPageIds = new Set<number>();
  hasEnded = false;

  private readonly child;
  /** The proxy's own calls, whose answers never reach the agent. */
  private readonly ownCalls = new Map<unknown, (answer: Message) => void>();
  private readonly agentCalls = new Map<unknown, AgentCall>();
  /** By sub-agent. The chat's own agent has no name. */
  private readonly places = new Map<string | undefined, Place>();
  private readonly callers = new Set<string | undefined>();
  /** The tabs of the pages that were asked for theirs. A page keeps its tab. */
  private readonly tabOfPage = new Map<number, string>();
  private newestPageId = 0;
  /** What happened in the chat's pages without an agent's seeing it. Each agent is told all of it once. */
  private readonly news: string[] = [];
  private readonly toldNews = new Map<string | undefined, number>();
  private readonly openerOfTab = new Map<string, string>();
  private lastCall = 0;

  constructor(
    args: string[],
    private readonly memory: TabMemory,
    private readonly toAgent: (line: string) => void,
  ) {
    if (memory.hasLostTabs) this.news.push(BROWSER_RESTARTED);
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
    const isOpen = await withDeadline(this.handshake(), HANDSHAKE_TIMEOUT_MS);
    if (isOpen) log(`Tab open (id=${this.placeOf().pageId}) — ready`);
    else if (isOpen === false) log('No tab could be opened — tearing down for respawn');
    else log('WARNING: child handshake timed out — tearing down for respawn');
    return isOpen ?? false;
  }

  placeOf(caller?: string): Place {
    const place = this.places.get(caller) ?? {
      pageId: this.places.get(undefined)?.pageId,
      isBorrowed: caller !== undefined,
    };
    this.places.set(caller, place);
    return place;
  }

  forward(line: string, caller?: string): void {
    const request = parseJsonObject(line);
    this.callers.add(caller);
    if (request && expectsAnswer(request)) this.agentCalls.set(request.id, { request, caller });
    const { name, arguments: args } = recordOf(request?.params);
    // At once, since the next call may come before the answer.
    if (name === 'select_page') this.places.set(caller, { pageId: Number(recordOf(args).pageId) });
    this.write(line);
  }

  stop(signal?: NodeJS.Signals): void {
    if (signal) this.child.kill(signal);
    else this.child.stdin.end();
  }

  /** Always settles: with an error answer when the server ends first. */
  private call(request: Message): Promise<Message> {
    if (this.hasEnded) return Promise.resolve({ error: { message: 'Chrome browser connection lost.' } });
    return new Promise((resolve) => {
      const id = `proxy-${++this.lastCall}`;
      this.ownCalls.set(id, resolve);
      this.write(toLine({ id, ...request }));
    });
  }

  private async handshake(): Promise<boolean> {
    await this.call({
      method: 'initialize',
      params: {
        protocolVersion: PROTOCOL_VERSION,
        capabilities: {},
        clientInfo: { name: 'ostral', version: '1.0' },
      },
    });
    this.write(toLine({ method: 'notifications/initialized' }));
    if (!(await this.resumeTabs())) await this.openTab('about:blank');
    await this.noteTabs();
    return this.ownedPageIds.size > 0;
  }

  /** Goes on in the tabs of the session's last server, which may hold half a form. */
  private async resumeTabs(): Promise<boolean> {
    await this.adopt(this.memory.tabIds);
    const pageIds = [...this.ownedPageIds];
    const pageId = pageIds.find((id) => this.tabOfPage.get(id) === this.memory.chatTabId) ?? pageIds.at(-1);
    if (pageId === undefined) return false;
    this.notePages(await this.call(toolCall('select_page', { pageId })));
    this.places.set(undefined, { pageId });
    return true;
  }

  private async openTab(url: string): Promise<void> {
    const answer = await this.call(toolCall('new_page', { url, background: true }));
    this.places.set(undefined, { pageId: this.notePages(answer, true) });
  }

  /** Makes those of these tabs that are still open the session's own. Answers their pages. */
  private async adopt(tabIds: readonly string[]): Promise<Message[]> {
    if (tabIds.length === 0) return [];
    const pages = extractPages(await this.call(toolCall('list_pages', {}))) ?? [];
    await Promise.all(pages.map(({ id }) => this.askForTab(Number(id))));
    const adopted = pages.filter(({ id }) => tabIds.includes(this.tabOfPage.get(Number(id)) ?? ''));
    for (const { id } of adopted) this.ownedPageIds.add(Number(id));
    return adopted;
  }

  /** The server lists a new tab only once it has taken it up, which takes a while on a busy machine. */
  private async adoptOpened(tabIds: readonly string[]): Promise<Message[]> {
    const deadline = Date.now() + LISTING_TIMEOUT_MS;
    let opened = await this.adopt(tabIds);
    while (opened.length < tabIds.length && !this.hasEnded && Date.now() < deadline) {
      await sleep(LISTING_POLL_MS);
      opened = await this.adopt(tabIds);
    }
    return opened;
  }

  private async askForTab(pageId: number): Promise<void> {
    if (this.tabOfPage.has(pageId)) return;
    const { result } = await this.call(toolCall('get_tab_id', { pageId }));
    const { tabId } = recordOf(recordOf(result).structuredContent);
    if (typeof tabId === 'string') this.tabOfPage.set(pageId, tabId);
  }

  /** For the session's next server, and for the application, which shows and closes the tabs. */
  private async noteTabs(caller?: string): Promise<void> {
    const pageIds = [...this.ownedPageIds];
    await Promise.all(pageIds.map((pageId) => this.askForTab(pageId)));
    const tabOf = (pageId = -1) => (this.ownedPageIds.has(pageId) ? this.tabOfPage.get(pageId) : undefined);
    this.memory.update({
      tabIds: pageIds.map(tabOf).filter((tabId) => tabId !== undefined),
      selectedTabId: tabOf(this.placeOf(caller).pageId),
      chatTabId: tabOf(this.placeOf().pageId),
      tabOfAgent: Object.fromEntries(
        [...this.callers].map((agent) => [agent ?? '', tabOf(this.placeOf(agent).pageId)]),
      ),
      serverPid: this.child.pid,
    });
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
    else void this.answerAgent(message);
  }

  private async answerAgent(answer: Message): Promise<void> {
    const call = this.agentCalls.get(answer.id);
    const shown =
      call?.request.method === 'tools/call'
        ? await this.prepareToolAnswer(answer, call)
        : { ...answer, result: sanitizeChromeToolsList(answer.result) };
    // It is answered already when the server ended meanwhile.
    if (this.agentCalls.delete(answer.id)) this.toAgent(JSON.stringify(shown));
  }

  private async prepareToolAnswer(received: Message, { request, caller }: AgentCall): Promise<Message> {
    const tool = recordOf(request.params).name;
    const answer = tool === 'list_pages' ? completeListing(received) : received;
    const isNewPage = tool === 'new_page';
    const workedIn = this.placeOf(caller).pageId ?? -1;
    let opened = this.notePages(answer, isNewPage);
    // One that failed may have left a tab, or lost its own to the user or to the page. It lists no pages then.
    const hasFailed = !extractPages(answer) && (isNewPage || recordOf(answer.result).isError === true);
    if (hasFailed) {
      const listing = await withDeadline(this.call(toolCall('list_pages', {})), LISTING_TIMEOUT_MS);
      if (listing) opened = this.notePages(completeListing(listing), isNewPage);
    }
    if (opened) this.places.set(caller, { pageId: opened });
    // An agent that is not shown where the server went on must not type there.
    else if (extractPages(answer) && !this.ownedPageIds.has(workedIn))
      this.places.set(caller, { pageId: extractSelectedPageId(answer), isBorrowed: caller !== undefined });
    const news = await this.takeNews(caller);
    if (this.ownedPageIds.size === 0) news.push(NO_TABS);
    else if (hasFailed && !this.ownedPageIds.has(workedIn)) news.push(TAB_CLOSED);
    await this.noteTabs(caller);
    const place = this.placeOf(caller);
    if (place.isBorrowed && !place.isAnnounced) news.push(PAGE_SHARED);
    place.isAnnounced = true;
    return appendNews(scopePagesResponse(answer, this.ownedPageIds, place.pageId), news);
  }

  /** Answers the page that has been opened, if any. */
  private notePages(answer: Message, isNewPage = false): number | undefined {
    const pages = extractPages(answer);
    if (!pages) return undefined;
    const selected = extractSelectedPageId(answer);
    // When its own page is gone the server selects an older one, which may be another session's.
    const opened = isNewPage && selected && selected > this.newestPageId ? selected : undefined;
    if (opened) this.ownedPageIds.add(opened);
    const pageIds = pages.map(({ id }) => Number(id));
    this.newestPageId = Math.max(this.newestPageId, ...pageIds);
    for (const owned of this.ownedPageIds) if (!pageIds.includes(owned)) this.ownedPageIds.delete(owned);
    return opened;
  }

  private async takeNews(caller?: string): Promise<string[]> {
    const events = this.memory.takeEvents();
    const opened = await this.adoptOpened(events.flatMap(({ openedTabId }) => openedTabId ?? []));
    for (const { tabId, openedTabId, downloadedFile, notice } of events) {
      if (openedTabId) this.openerOfTab.set(openedTabId, tabId);
      const page = openedTabId && opened.find(({ id }) => this.tabOfPage.get(Number(id)) === openedTabId);
      const texts = [
        page &&
          `A new tab was opened, page ${page.id}: ${page.url}. Call select_page with pageId ${page.id} to work in it.`,
        downloadedFile && `A file was downloaded to ${downloadedFile}`,
        notice,
      ].flatMap((text) => text || []);
      this.news.push(...texts.map((text) => `Page ${this.pageBehind(tabId) ?? '(closed)'}: ${text}`));
    }
    const told = this.toldNews.get(caller);
    this.toldNews.set(caller, this.news.length);
    return this.news.slice(told);
  }

  /** A tab that was gone before it had a number counts as the page that opened it. */
  private pageBehind(tabId?: string): number | undefined {
    if (!tabId) return undefined;
    const [pageId] = [...this.tabOfPage].find(([, tab]) => tab === tabId) ?? [];
    return pageId ?? this.pageBehind(this.openerOfTab.get(tabId));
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
    this.agentCalls.clear();
  }
}
