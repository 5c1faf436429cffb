/*
 * Keeps a session's tab list in one file and reads browser events from another, so that a later
 * proxy can carry on. The constructor resumes the stored state only for the same browser URL. From
 * then on update() is the one way to change it, and takeEvents() moves a count of event lines
 * already handled.
 */
import { readFileSync } from 'node:fs';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { parseJsonObject } from '@ostral/core/json/parse-json-object';
import type { SessionTabs, TabEvent } from '@ostral/shared/chrome/lease-files';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { log } from './log';

const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined);

function read(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    // A file that cannot be read counts as empty, which gives no stored tabs and no events.
    return '';
  }
}

/** What the session's next proxy must know of its tabs, and what the browser reports about them. */
export class TabMemory {
  private tabs: SessionTabs;
  /** The session's tabs ended with an earlier run of the browser. */
  readonly hasLostTabs: boolean;

  constructor(
    private readonly tabsFile: string,
    private readonly eventsFile: string,
    browserUrl: string,
  ) {
    const { tabIds, chatTabId, seenEvents, ...stored } = parseJsonObject(read(tabsFile)) ?? {};
    const isSameBrowser = stored.browserUrl === browserUrl;
    this.hasLostTabs = !isSameBrowser && Array.isArray(tabIds) && tabIds.length > 0;
    // For a new browser the count starts at the present number of events, so those of earlier tabs
    // are never handed out.
    this.tabs =
      isSameBrowser && Array.isArray(tabIds)
        ? {
            browserUrl,
            tabIds: tabIds.map(String),
            chatTabId: textOf(chatTabId),
            seenEvents: Number(seenEvents),
          }
        : { browserUrl, tabIds: [], seenEvents: this.readEvents().length };
  }

  get tabIds(): readonly string[] {
    return this.tabs.tabIds;
  }

  get chatTabId(): string | undefined {
    return this.tabs.chatTabId;
  }

  update(changes: Partial<SessionTabs>): void {
    const next = { ...this.tabs, ...changes };
    if (JSON.stringify(next) === JSON.stringify(this.tabs)) return;
    // Memory changes before the disk does: after a failed write this proxy is still right, and
    // only the next one would read old tabs.
    this.tabs = next;
    try {
      atomicWriteFileSync(this.tabsFile, JSON.stringify(next), { mode: 0o600 });
    } catch (error) {
      log(`Tabs not noted: ${toErrorMessage(error)}`);
    }
  }

  /** Each event of the session's tabs, once. */
  takeEvents(): TabEvent[] {
    const events = this.readEvents();
    // With 5 complete lines and a count of 3, the last two are fresh.
    const fresh = events.slice(this.tabs.seenEvents);
    // The count also passes events of foreign tabs, which the filter below drops for good.
    this.update({ seenEvents: events.length });
    // A tab may open one that opens another.
    const own = new Set(this.tabs.tabIds);
    return fresh.filter(({ tabId, openedTabId = '' }) => {
      if (!own.has(tabId) && !own.has(openedTabId)) return false;
      if (openedTabId) own.add(openedTabId);
      return true;
    });
  }

  private readEvents(): TabEvent[] {
    // A line that is still being written has no end yet.
    return read(this.eventsFile)
      .split('\n')
      .slice(0, -1)
      .map((line) => {
        // A line that does not parse still yields an entry, because the count relies on one entry
        // per line.
        const { tabId, openedTabId, downloadedFile, notice } = parseJsonObject(line) ?? {};
        return {
          tabId: String(tabId),
          openedTabId: textOf(openedTabId),
          downloadedFile: textOf(downloadedFile),
          notice: textOf(notice),
        };
      });
  }
}
