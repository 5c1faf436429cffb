import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import type { KeptFile } from '@ostral/shared/config/draft-files';
import type { SessionLocation } from '../attachments/session-file-attachment-service';
import type { AuthProvider } from '../auth/auth-provider';
import type { BackendFetch } from '../backend/backend-fetch';
import type { ClaudeRuntimeConfig } from '../runtime/claude-runtime';
import type { RunningBuild } from '../runtime/runtime-paths';
import type { SessionRuntimePorts } from '../session-runtime/ports';
import type { TeamMemorySync } from '../sync/team-memory-sync';
import type { WritingStyleSync } from '../sync/writing-style-sync';
import type { SessionEventWindows } from './session-events';

/**
 * What the session manager needs of the rest of the application. The optional members are connected after the
 * manager is built, so read one when it is used and never keep it.
 */
export interface SessionServices extends SessionRuntimePorts {
  windows: SessionEventWindows;
  broadcastInvalidation(resource: string): void;
  /** Where the managed connection's model requests go. */
  proxyUrl: string;
  backendUrl: string;
  isPackaged: boolean;
  /** Where the worker lies that reads documents. */
  build: RunningBuild;
  resolveClaudeRuntime(): ClaudeRuntimeConfig;
  /** Makes an attached file one of the chat's draft again. */
  toDraftFile(session: SessionLocation, attachment: StoredAttachment): Promise<KeptFile>;
  authProvider?: AuthProvider;
  backendFetch: BackendFetch;
  teamMemorySync: TeamMemorySync;
  writingStyleSync: WritingStyleSync;
  trackEvent(name: string, properties: Record<string, string | number | boolean | null | undefined>): void;
  /** Keeps the machine awake while any session works, also in the background. The calls come in pairs. */
  power: { onSessionStarted(): void; onSessionStopped(): void };
  /** For what the user has to hear of, though no session can show it. */
  showNotification?(title: string, body: string): void;
  /** `notifyMissing` shows a notification that leads to the system's settings. */
  fullDiskAccess?: {
    probe(): Promise<boolean>;
    notifyMissing(notification: { title: string; body: string }): void;
  };
  markIntegrationUsed?(workspaceRootPath: string, slug: string): void;
  /** What a task's agent has to know of the task as it is now. Rejects when the backend does not say. */
  describeTask?(workspaceId: string, taskId: string): Promise<{ text: string; notes: string }>;
  /** Adds what the user said in a task's session to the task's description. */
  appendTaskUserUpdate?(update: {
    taskId: string;
    sessionId: string;
    messageId: string;
    message: string;
    nowMs: number;
  }): Promise<void>;
  /** Gives a task the new name of its chat. Never rejects. */
  renameTask?(taskId: string, name: string): Promise<void>;
  /** Brings a task back whose chat the user has taken out of the archive. Never rejects. */
  reopenTaskWithChat?(thread: { taskId: string; sessionId: string }): Promise<void>;
  /** Failures that an end-to-end run has armed. Each is given once. */
  testScenarios: Record<
    'consumeAuthFailureScenario' | 'consumeApiOutageScenario',
    () => { runId: string } | null | undefined
  >;
}
