// The main process and each session's proxy tell each other about tabs only through files. These are their forms.
import { join } from 'node:path';

/** Written by a session's proxy. The tabs outlive it, and the session's next proxy goes on in them. */
export interface SessionTabs {
  /** The ids hold for one run of the browser. */
  browserUrl: string;
  tabIds: string[];
  /** Where the agent that called last works. */
  selectedTabId?: string;
  /** Where the chat's own agent works, which its next server goes on with. */
  chatTabId?: string;
  /** Where each agent works that has used the browser: a sub-agent by its id, the chat's own as "". */
  tabOfAgent?: Record<string, string | undefined>;
  /** The process of the session's server, which may have ended since. */
  serverPid?: number;
  /** How many tab events the agent has been told of, or was not to be told of. */
  seenEvents: number;
}

/** What happened to a tab outside its agent's sight. The main process adds one line of JSON for each. */
export interface TabEvent {
  tabId: string;
  openedTabId?: string;
  downloadedFile?: string;
  /** What else the agent must know. */
  notice?: string;
}

/** The argument that names the sub-agent in its browser calls, so that each agent of a chat keeps its own page. */
export const BROWSER_CALLER_ARGUMENT = 'ostralAgent';

export const tabEventsFileIn = (profileDir: string) => join(profileDir, '.ostral-tab-events');

export const LEASE_FILE_POLL_MS = 50;

export const DEVTOOLS_MCP_ENV = {
  CHROME_DEVTOOLS_MCP_NO_UPDATE_CHECKS: '1',
  CHROME_DEVTOOLS_MCP_NO_USAGE_STATISTICS: '1',
};
