import type { LlmConnection } from '../llm-connections/llm-connection';
import type { Settings } from './settings';

export const THEME_MODES = ['light', 'dark', 'system'] as const;
export type ThemeMode = (typeof THEME_MODES)[number];

export const THEME_FONTS = ['inter', 'system'] as const;
export type ThemeFont = (typeof THEME_FONTS)[number];

export const SEND_MESSAGE_KEYS = ['enter', 'cmd-enter'] as const;
export type SendMessageKey = (typeof SEND_MESSAGE_KEYS)[number];

export const PHONE_CALL_PROVIDERS = ['ostral', 'vapi'] as const;
export type PhoneCallProvider = (typeof PHONE_CALL_PROVIDERS)[number];

export const ONBOARDING_STEPS = [
  'welcome',
  'automations',
  'memory',
  'security',
  'login',
  'persona',
  'skill',
  'connect',
  'done',
] as const;
export type OnboardingStep = (typeof ONBOARDING_STEPS)[number];

/** One entry of the workspace list. */
export interface Workspace {
  /** Issued by the backend. */
  id: string;
  /** The name when the entry was made; displays use the one in the folder's own configuration. */
  name: string;
  /** Absolute in memory, portable ("~/…") in the file. */
  rootPath: string;
  createdAt: number;
  lastAccessedAt?: number;
  slug?: string;
  sessionId?: string;
  icon?: string;
}

/** Heartbeat settings of older files: read once, when they move to the backend, and never written. */
export interface LegacyHeartbeatConfig {
  heartbeatCron?: string;
  heartbeatPrompt?: string;
  heartbeatMaxSessions?: number;
  heartbeatSpriteId?: string;
  heartbeatSpriteName?: string;
  heartbeatWorkspaceIds?: string[];
  heartbeatSpriteIntroSeen?: boolean;
}

/** The content of "config.json". Keys not listed here survive a load and a save. */
export interface StoredConfig extends Partial<Settings>, LegacyHeartbeatConfig {
  workspaces: Workspace[];
  defaultWorkspaceId: string | null;
  /** Read by nothing but validation, which requires the key. */
  activeSessionId?: string | null;

  /** The configuration folder at the last save. Another one means that it was moved or copied since. */
  savedIn?: string;

  llmConnections?: LlmConnection[];
  defaultLlmConnection?: string;
  deviceId?: string;

  dismissedUpdateVersion?: string;
  preUpdateVersion?: string;
  preUpdateStartedAt?: number;
  preUpdateSilent?: boolean;

  /** Workspace id → session id. */
  heartbeatSessionIds?: Record<string, string>;
  /** The single heartbeat session of older files; moved into `heartbeatSessionIds` when first read. */
  heartbeatSessionId?: string;
  heartbeatMigratedToBackend?: boolean;
  heartbeatMigratedAt?: string;

  humanHandoff?: { lastShownAt: number; lastReason?: string; lastSessionId?: string };

  /** Migration name → ISO time at which it was applied. */
  configMigrations?: Record<string, string>;
  opusEffortDowngradeMigrated?: boolean;
  /** Or the ids of those that could not be copied yet. */
  orphanedSessionsRecovered?: boolean | string[];
  workspacePathsDeduplicatedV2?: boolean;
}
