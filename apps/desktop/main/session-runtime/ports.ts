import type { McpSdkServerConfigWithInstance, McpServerConfig } from '@anthropic-ai/claude-agent-sdk';
import type { ActionCard, ActionKind } from '@ostral/action-cards-core/action-card';
import type { ActionCardStatus } from '@ostral/action-cards-core/status';
import type { IntegrationListItem } from '@ostral/core/integrations/integration';
import type { ListedMcpTool } from '@ostral/core/local-mcp/classify-tool';
import type {
  LocalMcpServerEntry,
  LocalMcpServerStatus,
  LocalMcpToolSnapshot,
} from '@ostral/core/local-mcp/server-records';
import type { BrowserWaitScreenshot } from '@ostral/core/sessions/pending-user-action-request';
import type { WorkspaceId } from '@ostral/ids/kinds';
import type { McpServerMap } from '@ostral/shared/agent/launch/mcp-servers';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import type { Identified, KnownRecords } from '@ostral/shared/session-tools/known-records';
import type { ChatPlace } from '../sessions/chosen-folder';

/** The features that give a turn its servers. Each is optional: a turn runs without the ones that are absent. */
export interface SessionRuntimePorts {
  localMcp?: LocalMcpPort;
  managedCatalog?: ManagedCatalogPort;
  chromeBroker?: ChromeBrokerPort;
  automationService?: RecordsPort<ChatPlace>;
  tasksService?: RecordsPort<TasksServerContext>;
  filesService?: { createMcpServer(): ToolServer };
  actionCardService?: ActionCardPort;
}

/** Tools for records that the user can change on other pages, too. */
interface RecordsPort<Context> {
  createMcpServer(context: Context, known: KnownRecords): ToolServer;
  /** Those that the agent knows, as they are now. Rejects when the backend does not say. */
  readKnown?(workspaceId: string, known: KnownRecords): Identified[] | Promise<Identified[]>;
}

export type ToolServer = McpSdkServerConfigWithInstance;

// Tasks and action cards

export type TasksServerContext =
  | { kind: 'heartbeat'; workspaceId: string; heartbeatSessionId: string }
  | { kind: 'taskAttached'; workspaceId: string; sessionId: string; taskId: string }
  | { kind: 'standalone'; workspaceId: string; sessionId: string };

export interface ActionCardPort {
  /** Tells the sessions of the sends that they have yet to hear of. */
  tellOfSends(): Promise<void>;
  /** Looks again at the cards that waited for an account to be connected. */
  resolveAwaitingAuth(workspaceId: string): Promise<unknown>;
  /** The sessions with a card for the user to approve. Rejects when the cards cannot be listed. */
  listDrafters(workspaceId: string): Promise<(string | null)[]>;
  /** Without `statuses`, those that were sent or dismissed too. Rejects when they cannot be listed. */
  listCards(workspaceId: string, statuses?: readonly ActionCardStatus[]): Promise<ActionCard[]>;
  /** What the user has changed on the open cards, of all workspaces. */
  listUserChanges(): { id: string; fields: string[]; changedAt: number }[];
  /** Never rejects. */
  deleteOfSession(workspaceId: string, sessionId: string): Promise<void>;
  createMcpServer(context: ActionCardServerContext): ToolServer;
}

/** What the agent may do with cards in one turn. */
export interface ActionCardOffer {
  mode: 'full' | 'list-only';
  /** Those that could go out now. */
  kinds: readonly ActionKind[];
}

export interface ActionCardServerContext extends ActionCardOffer {
  workspaceId: WorkspaceId;
  sessionId: string;
  /** Ask at each call: a live engine keeps one server across turns, and each turn has its own trace. */
  getTraceId(): string;
}

// The user's own MCP servers

type LocalMcpScope = LocalMcpServerEntry['scope'];

interface UserServerInspection {
  workspaceId: string;
  servers: readonly LocalMcpServerEntry[];
}

/** The inspection row that a server was launched from. */
export interface UserServerIdentity
  extends Pick<LocalMcpServerEntry, 'scope' | 'path' | 'key' | 'configFingerprint'> {
  workspaceId: string;
}

export type StatusRecording = { ok: true; updated: boolean } | { ok: false; error: string; message: string };

export type LaunchedServerStatus = Pick<LocalMcpServerStatus, 'tools' | 'toolCount' | 'refusedTools'>;

export interface LocalMcpStatusPort {
  prepareServerForLaunch(input: {
    workspaceId: string;
    scope: LocalMcpScope;
    key: string;
    /** Such a server is not started a second time to check it. */
    isRunning?(key: string, launched: McpServerConfig): Promise<boolean>;
  }): Promise<
    | {
        ok: true;
        launchable: true;
        config: McpServerConfig;
        status: LaunchedServerStatus;
      }
    | {
        ok: true;
        launchable: false;
        status: Pick<LocalMcpServerStatus, 'status' | 'diagnostic'>;
        /** A chat runs it, and no other can meanwhile. */
        isInUse?: true;
      }
    | { ok: false; message: string }
  >;
  /** What the last check to find it working saw, one in the settings too. */
  lastWorking(server: UserServerIdentity): Pick<LocalMcpServerStatus, 'checkedAt' | 'tools'> | undefined;
  recordRuntimeStatus(
    input: UserServerIdentity & {
      status: LocalMcpServerStatus['status'];
      toolCount?: number;
      tools?: (LocalMcpToolSnapshot & Pick<ListedMcpTool, 'annotations'>)[];
      diagnostic?: { message: string };
    },
  ): Promise<StatusRecording>;
  recordRuntimeToolResult(
    input: UserServerIdentity & { toolName: string; result: string; isError: boolean },
  ): Promise<StatusRecording>;
  recordRuntimeElicitation(
    input: UserServerIdentity & { url: string; message?: string },
  ): Promise<StatusRecording>;
}

export interface LocalMcpPort {
  loadUserMcpServers(workspaceId: string, options: { workspaceRootPath: string }): Record<string, unknown>;
  inspectLocalMcpConfigForWorkspace(
    workspaceId: string,
    options: { workspaceRootPath: string; localMcpServersEnabled: boolean },
  ): UserServerInspection;
  statusService: LocalMcpStatusPort;
}

// Connected apps

/** One server for each connected account. Every map is keyed by the account's display slug. */
export interface ManagedMcpServers {
  servers: McpServerMap;
  slugToProvider: Record<string, string>;
  serverBackendTypes: Record<string, string>;
  selfIdentities: Record<string, string[]>;
  accountLabels: Record<string, string>;
  /** The connected apps that are reached on this machine, and so have no server. */
  localApps: string[];
}

export interface ManagedCatalogRequest {
  backendUrl: string;
  jwt: string;
  workspaceId: string;
}

export interface ManagedCatalogPort {
  buildManagedMcpServers(request: ManagedCatalogRequest): Promise<ManagedMcpServers>;
  isRetryableManagedCatalogError(error: unknown): boolean;
  fetchIntegrationsCatalog(
    backendFetch: BackendFetch,
    workspaceId: string,
  ): Promise<readonly IntegrationListItem[]>;
}

// The managed browser

export interface ChromeLease {
  serverConfig: McpServerConfig;
}

export interface ChromeBrokerPort {
  /** Does not start the browser. */
  acquireSessionChrome(sessionId: string, workspaceId: string): ChromeLease | Promise<ChromeLease>;
  ensureSessionChromeReady(sessionId: string): Promise<void>;
  /** Of the page of this agent, whose id is "" for the chat's own. Without one, of the agent that called last. */
  captureSessionChromeScreenshot(sessionId: string, agentId?: string): Promise<BrowserWaitScreenshot | null>;
  /** Opens the address where the page is gone, as after a restart. */
  focusSessionChrome(
    sessionId: string,
    page: { agentId?: string; url?: string },
  ): Promise<{ ok: true } | { ok: false; reason: string; message?: string }>;
  releaseSessionChrome(sessionId: string): Promise<void>;
  invalidateSessionChrome(sessionId: string, reason: string): Promise<void>;
}
