import type { OnElicitation } from '@anthropic-ai/claude-agent-sdk';
import type { Workspace } from '@ostral/core/config/stored-config';
import type { LlmAuthType, LlmProviderType } from '@ostral/core/llm-connections/llm-connection';
import { resolveSdkAutoCompactWindowForModel } from '@ostral/core/models/context-windows';
import type { EffortLevel } from '@ostral/core/models/effort';
import { FACTORY_DEFAULT_MODEL } from '@ostral/core/models/model-registry';
import { resolveRuntimeModelSelection } from '@ostral/core/models/model-selection';
import type { SessionTrigger } from '@ostral/core/sessions/session-fields';
import { expandPath } from '../paths/portable-path';
import type { SessionScopedToolCallbacks } from '../session-tools/session-scoped-tool-callbacks';
import type { ClaudeRuntime } from './claude-runtime';
import type { FileGuard } from './hooks/file-guard';
import type { TakePdfPages } from './hooks/pdf-pages';
import type { LaunchEnvironment } from './launch/default-options';
import type { ConnectivityProbe } from './watchdog/connectivity-probe';

export interface AgentSessionConfig {
  id: string;
  workspaceRootPath?: string;
  /** The engine session that the first process resumes. */
  sdkSessionId?: string;
  createdAt?: number;
  lastUsedAt?: number;
  /** May be in portable form; read it through `sessionWorkingDirectory`. */
  workingDirectory?: string;
  sourceOverrides?: string[];
  /** The engine files its transcripts by this folder, so it does not follow the working directory. */
  sdkCwd?: string;
  model?: string;
  advisorModel?: string;
  llmConnection?: string;
  triggeredBy?: SessionTrigger;
}

export interface BackendConfig
  extends LaunchEnvironment,
    Pick<SessionScopedToolCallbacks, 'backendFetch' | 'getTeamMemories'> {
  workspace: Pick<Workspace, 'id' | 'rootPath'>;
  providerType?: LlmProviderType;
  authType?: LlmAuthType;
  connectionSlug?: string;
  session?: AgentSessionConfig;
  /** A concrete model id, never Auto. */
  model: string;
  /** Absent means no thinking. */
  effort?: EffortLevel;
  contextWindowBeforeCompaction?: number;
  isHeadless?: boolean;
  /** "none" switches off every MCP server and skill plugin. */
  mcpMode?: string;
  /** The MCP endpoint of the documentation service. */
  docsMcpUrl?: string;
  debugMode?: { enabled: boolean; logFilePath?: string };
  systemPromptPreset?: 'default' | 'mini';
  onSdkSessionIdUpdate?: (sdkSessionId: string, sdkCwd?: string) => void;
  /** Whether the engine was ended after it had named its session, but before it wrote anything to resume. */
  isSessionUnwritten?: () => Promise<boolean>;
  /** The engine's process has crashed or was ended, and will report nothing more. */
  onEngineClosed?: () => void;
  miniModel?: string;
  extraSystemPromptSections?: string[];
  onboardingNextStepsHint?: string;
  writingStyles?: { platform: string; content: string }[];
  /** The reason to refuse a call, by what the user allows at that moment. Asked before every call. */
  refuseToolCall?: (toolName: string) => string | undefined | Promise<string | undefined>;
  /** What the agent can read in place of an office document, or why there is nothing. */
  describeReadableVersion?: (path: string) => Promise<string | undefined>;
  /** Takes some pages out of a PDF. */
  takePdfPages?: TakePdfPages;
  /** The same file under the name that the user knows it by. */
  giveOwnName?: (path: string) => Promise<string>;
  fileGuard?: FileGuard;
  /** Makes the managed Chrome ready; awaited before every browser tool. */
  onChromeNeeded?: () => Promise<unknown>;
  oauthTokenRefresh?: () => Promise<string | null>;
  onElicitation?: OnElicitation;
  disallowedTools?: string[];
  codeModeEnabled?: boolean;
}

export interface ClaudeAgentInput
  extends Omit<BackendConfig, 'model'>,
    Pick<
      SessionScopedToolCallbacks,
      'onBrowserWaitForUser' | 'searchIntegrations' | 'onAuthRequest' | 'onWorkflowCardsPresented'
    > {
  model?: string;
  runtime?: ClaudeRuntime;
  idleTimeoutConnectivityProbe?: ConnectivityProbe;
  skipConfigWatcher?: boolean;
}

/** Fits a compaction setting to the model; an absent setting stays absent. */
export function clampCompactionWindow(
  modelId: string,
  contextWindowBeforeCompaction: number | undefined,
): number | undefined {
  return (
    contextWindowBeforeCompaction &&
    resolveSdkAutoCompactWindowForModel({ modelId, contextWindowBeforeCompaction })
  );
}

/** The agent's own copy of its input, with concrete models. The caller's records are never changed. */
export function resolveBackendConfig(input: ClaudeAgentInput): BackendConfig {
  const { session } = input;
  const selection = resolveRuntimeModelSelection(session?.model || input.model || FACTORY_DEFAULT_MODEL);
  const model = selection.model ?? FACTORY_DEFAULT_MODEL;
  return {
    ...input,
    model,
    session: session && { ...session, model, advisorModel: session.advisorModel ?? selection.advisorModel },
    contextWindowBeforeCompaction: clampCompactionWindow(model, input.contextWindowBeforeCompaction),
  };
}

export function sessionWorkingDirectory({ session }: Pick<BackendConfig, 'session'>): string | undefined {
  return session?.workingDirectory ? expandPath(session.workingDirectory) : undefined;
}
