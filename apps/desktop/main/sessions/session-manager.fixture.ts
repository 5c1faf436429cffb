import { EventEmitter } from 'node:events';
import type { CreateSessionOptions } from '@ostral/core/sessions/create-session-options';
import type { SendMessageOptions } from '@ostral/core/sessions/pending-input';
import type { SessionEvent } from '@ostral/core/sessions/session-event';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { applyEntriesChange, canApplyEntriesChange } from '@ostral/core/transcript/entries-change';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { connection, putConfig } from '@ostral/shared/config/config-folder.fixture';
import { ensureBackendWorkspacesLocal } from '@ostral/shared/config/workspace-sync';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { installSystemWakeTracking } from '@ostral/shared/scheduler/background-readiness';
import { startSignedInBackend } from '@ostral/testkit/local-backend';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { SCRIPTED_API_KEY, startScriptedModel } from '@ostral/testkit/scripted-model';
import { onTestFinished, vi } from 'vitest';
import { toDraftFile } from '../attachments/draft-file';
import { createAccount } from '../auth/account.fixture';
import type { ManagedCatalogPort, ManagedMcpServers } from '../session-runtime/ports';
import { TeamMemorySync } from '../sync/team-memory-sync';
import { WritingStyleSync } from '../sync/writing-style-sync';
import type { SessionTerminalOutcome } from './session-events';
import type { SessionInstance } from './session-instance';
import { SessionManager } from './session-manager';
import type { SessionServices } from './session-services';

/** Waits for something that takes the real engine, which a busy or slow machine starts late. */
export function eventually<T>(check: () => T | Promise<T>): Promise<T> {
  return vi.waitFor(check, { timeout: 120_000, interval: 10 });
}

/** One line for each row, such as "user: Hello", "tool_use: Bash" or "ostral_notice: Response interrupted". */
export function transcriptOf({ entries }: { entries: readonly SessionEntry[] }): string[] {
  return entries.flatMap((entry) => {
    if (entry.type === 'system')
      return 'message' in entry ? `${entry.subtype}: ${entry.message}` : entry.subtype;
    const text = visibleSessionEntryText(entry);
    if (text) return `${entry.type}: ${text}`;
    const [block] = typeof entry.message.content === 'string' ? [] : entry.message.content;
    return block?.type === 'tool_use' ? `tool_use: ${block.name}` : (block?.type ?? []);
  });
}

/** The rows that a window shows after these events, having begun with none. */
export function shownRows(events: readonly SessionEvent[]): SessionEntry[] {
  let rows: SessionEntry[] = [];
  for (const event of events) {
    if (event.type === 'transcript_entry') {
      const index = event.replaces ? rows.findLastIndex(({ uuid }) => uuid === event.replaces) : -1;
      rows[index < 0 ? rows.length : index] = event.entry;
    } else if (event.type === 'ostral_update' && event.patch.kind === 'session_replaced') {
      if (!canApplyEntriesChange(rows, event.patch.entries)) throw new Error('The window is out of step');
      rows = applyEntriesChange(rows, event.patch.entries);
    }
  }
  return rows;
}

/** The user's connected apps: none, but for these servers and local apps. */
export function connectedApps(apps: Partial<ManagedMcpServers> = {}): ManagedCatalogPort {
  return {
    buildManagedMcpServers: async () => ({
      servers: {},
      slugToProvider: {},
      serverBackendTypes: {},
      selfIdentities: {},
      accountLabels: {},
      localApps: [],
      ...apps,
    }),
    isRetryableManagedCatalogError: () => true,
    fetchIntegrationsCatalog: async () => [],
  };
}

/**
 * A real session manager in a configuration folder of its own, signed in to the real local backend. Its turns run
 * on the real engine and reach the scripted `model` through the backend's proxy. All of it ends with the test.
 */
export async function startSessionManager(overrides: Partial<SessionServices> = {}) {
  // The time since an earlier test last looked would pass for a sleep of the machine.
  installSystemWakeTracking(new EventEmitter());
  const model = await startScriptedModel();
  onTestFinished(() => model.close());
  const backend = await startSignedInBackend({ model: { apiKey: SCRIPTED_API_KEY, baseUrl: model.url } });
  const { authProvider, backendFetch } = createAccount(backend.url);
  vi.stubEnv('CLAUDE_CODE_MAX_RETRIES', '0');
  putConfig({
    llmConnections: [connection('ostral', { providerType: 'anthropic' })],
    defaultLlmConnection: 'ostral',
  });
  await authProvider.storeCredentials({
    jwt: backend.tokens.access_token,
    refreshToken: backend.tokens.refresh_token,
    email: backend.account.email,
  });
  ensureBackendWorkspacesLocal([{ id: backend.workspaceId, name: 'Work' }]);
  const workspace = getWorkspaces()[0]!;

  /** Everything pushed to the workspace's window. */
  const pushed: SessionEvent[] = [];
  const outcomes: SessionTerminalOutcome[] = [];
  const services: SessionServices = {
    windows: { getSessionEventTargets: () => [(event) => pushed.push(structuredClone(event))] },
    broadcastInvalidation: () => {},
    backendUrl: backend.url,
    proxyUrl: backend.url,
    isPackaged: false,
    build: createMemoryHost().app,
    resolveClaudeRuntime: () => ({ diagnostics: { mode: 'dev', resolution: 'sdk-auto' } }),
    toDraftFile: (session, attachment) => toDraftFile(createMemoryHost().thumbnails, session, attachment),
    authProvider,
    backendFetch,
    teamMemorySync: new TeamMemorySync(backendFetch, () => {}),
    writingStyleSync: new WritingStyleSync(backendFetch, () => [workspace.id]),
    trackEvent: () => {},
    power: { onSessionStarted() {}, onSessionStopped() {} },
    testScenarios: { consumeAuthFailureScenario: () => null, consumeApiOutageScenario: () => null },
    ...overrides,
  };

  let stopListening = () => {};
  async function launch(): Promise<SessionManager> {
    const manager = new SessionManager(services);
    stopListening = manager.events.addSessionTerminalOutcomeListener((outcome) => outcomes.push(outcome));
    await manager.initialize();
    return manager;
  }

  async function quit(): Promise<void> {
    const agents = app.manager.context.sessions.list().map(({ agent }) => agent);
    app.manager.cleanup();
    // A turn that was cut off can fail later, in an application that would be gone by then.
    app.manager.events.setWindowManager({ getSessionEventTargets: () => [] });
    stopListening();
    await app.manager.flushAllSessions();
    // They end with the application's process.
    await Promise.all(agents.map((agent) => agent?.hasLeft));
  }

  const app = {
    /** Replaced by `restart`. */
    manager: await launch(),
    model,
    backend,
    backendFetch,
    workspace,
    pushed,
    outcomes,
    async create(options?: CreateSessionOptions): Promise<SessionInstance> {
      const { id } = await app.manager.createSession(workspace.id, options);
      return app.manager.context.sessions.require(id);
    },
    /** Waits until `count` turns have settled since the fixture started, and gives the last one's outcome. */
    settled: (count: number) =>
      eventually(() => {
        const outcome = outcomes[count - 1];
        if (!outcome) throw new Error(`Only ${outcomes.length} of ${count} turns have settled`);
        return outcome;
      }),
    /** Sends a message to an idle session and waits for its turn to end. */
    async turn(
      session: { id: string },
      message: string,
      options?: SendMessageOptions,
    ): Promise<SessionTerminalOutcome> {
      const count = outcomes.length + 1;
      await app.manager.sendMessage(session.id, message, undefined, undefined, options);
      return app.settled(count);
    },
    /** Has the provider refuse the user's key until the answer is called. */
    async refuseKey(): Promise<() => void> {
      const { accounts } = backend.context;
      const refusing = await startScriptedModel({ apiKey: 'another' });
      onTestFinished(() => refusing.close());
      accounts.setModelAccess({ apiKey: SCRIPTED_API_KEY, baseUrl: refusing.url });
      return () => accounts.setModelAccess({ apiKey: SCRIPTED_API_KEY, baseUrl: model.url });
    },
    /** Forgets everything that is not on disk. `meanwhile` runs while the application is closed. */
    async restart(meanwhile?: () => Promise<void>): Promise<void> {
      await quit();
      await meanwhile?.();
      app.manager = await launch();
    },
  };
  onTestFinished(quit);
  return app;
}
