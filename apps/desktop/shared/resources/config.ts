import type { OnboardingStep, PhoneCallProvider, SendMessageKey } from '@ostral/core/config/stored-config';
import type { ContextWindowBeforeCompaction } from '@ostral/core/models/context-windows';
import type { EffortLevel } from '@ostral/core/models/effort';

/** The settings that read back as they are written. */
interface PlainSettings {
  notificationsEnabled: boolean;
  autoCapitalisation: boolean;
  sendMessageKey: SendMessageKey;
  spellCheck: boolean;
  toolCallsExpandedByDefault: boolean;
  keepAwake: boolean;
  zoomLevel: number;
  dictationToggleShortcut: string;
  onboardingStep: OnboardingStep;
  phoneCallsEnabled: boolean;
  phoneCallProvider: PhoneCallProvider;
  tasksAlphaEnabled: boolean;
  thinCloudEnabled: boolean;
  codeModeEnabled: boolean;
  defaultEffort: EffortLevel;
}

export interface AppSettings extends PlainSettings {
  onboardingSessionId?: string;
  vapiPhoneNumberId?: string;
  vapiAssistantId?: string;
  /** Absent means automatic. */
  defaultContextWindowBeforeCompaction?: ContextWindowBeforeCompaction;
  /** Always true: the backend transcribes dictation. */
  elevenLabsConfigured: boolean;
  hasName: boolean;
  vapiApiKeyConfigured: boolean;
  /** The older name of `tasksAlphaEnabled`. */
  todoListBetaEnabled: boolean;
}

/** What each key of an update takes. Null, or no value, removes the setting. */
export interface SettableValues extends PlainSettings {
  onboardingSessionId: string | undefined;
  vapiPhoneNumberId: string | null;
  vapiAssistantId: string | null;
  defaultContextWindowBeforeCompaction: ContextWindowBeforeCompaction | null;
}

export type SettingUpdate = {
  [Key in keyof SettableValues]: { key: Key; value: SettableValues[Key] };
}[keyof SettableValues];

export interface ConfigResource {
  get: { params: void; result: AppSettings };
  list: { params: void; result: AppSettings };
  update: { params: SettingUpdate; result: null };
}
