import type { StoredConfig } from '@ostral/core/config/stored-config';
import type { UserPreferences } from '@ostral/core/config/user-preferences';
import type { ConfigValidationResult } from '@ostral/core/config/validation-result';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import type { PresetTheme, PresetThemeEntry } from '@ostral/core/themes/theme';
import type { OstralSidecar } from '../../sessions/sidecar';

export interface ConfigWatcherCallbacks {
  onConfigChange?(config: StoredConfig): void;
  /** Follows `onConfigChange` when the list differs in any way from the last one seen. */
  onLlmConnectionsChange?(connections: LlmConnection[]): void;
  onPreferencesChange?(preferences: UserPreferences): void;
  /** A changed file is invalid; no other callback hears of that change. */
  onValidationError?(file: string, result: ConfigValidationResult): void;
  onError?(file: string, error: Error): void;
  /** The skill is null when it is gone. */
  onSkillChange?(slug: string, skill: LoadedSkill | null): void;
  onSkillsListChange?(skills: LoadedSkill[]): void;
  onLabelConfigChange?(workspaceId: string): void;
  onSessionSidecarChange?(sessionId: string, sidecar: OstralSidecar): void;
  onAppThemeChange?(theme: PresetTheme | null): void;
  /** The theme is null when it is gone or does not load. */
  onPresetThemeChange?(themeId: string, theme: PresetThemeEntry | null): void;
  onPresetThemesListChange?(themes: PresetThemeEntry[]): void;
}
