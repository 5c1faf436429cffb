/*
 * Builds a table that maps each setting key to a function taking an unchecked value from a page.
 * Such a function validates the value, stores it through the matching setter and, for some keys,
 * triggers an effect in the running app. The effects are passed in, so this code needs no access
 * to windows or the operating system. Validation comes first, and a value that fails it changes
 * nothing.
 */
import type { SettableValues } from '@ostral/contract/resources/config';
import { ONBOARDING_STEPS, PHONE_CALL_PROVIDERS, SEND_MESSAGE_KEYS } from '@ostral/core/config/stored-config';
import { contextWindowsBeforeCompaction } from '@ostral/core/models/context-windows';
import { EFFORT_OPTIONS } from '@ostral/core/models/effort';
import { setConfigValue } from '@ostral/shared/config/config-file';
import {
  setCodeModeEnabled,
  setTasksAlphaEnabled,
  setThinCloudEnabled,
} from '@ostral/shared/config/feature-gates';
import {
  setLocalVapiAssistantId,
  setLocalVapiPhoneNumberId,
  setPhoneCallProvider,
  setPhoneCallsEnabled,
} from '@ostral/shared/config/phone-settings';
import {
  setAutoCapitalisation,
  setDefaultContextWindowBeforeCompaction,
  setDefaultEffort,
  setDictationToggleShortcut,
  setKeepAwakeWhileRunning,
  setNotificationsEnabled,
  setOnboardingStep,
  setSendMessageKey,
  setSpellCheck,
  setToolCallsExpandedByDefault,
  setZoomLevel,
} from '@ostral/shared/config/settings';
import { z } from 'zod';

/** What the running application does at once when a setting changes. */
export interface SettingEffects {
  /**
   * Called when notifications are turned on, not when they are turned off.
   */
  showNotification(title: string, body: string): void;
  /**
   * Receives both true and false, so it must be able to release the keep-awake state as well.
   */
  setKeepAwake(enabled: boolean): void;
  /** Zooms every open window to a factor that is already clamped and stored. */
  applyZoom(factor: number): void;
}

/**
 * Takes unknown because the value comes from a page, and throws when the value breaks the rule of
 * its key.
 */
type SettingWriter = (value: unknown) => void;

/**
 * Ties a rule to a setter of the same value type. parse throws before apply is called, so a zoom
 * level sent as the string "2" never reaches the setter.
 */
function writer<Value>(rule: z.ZodType<Value>, apply: (value: Value) => void): SettingWriter {
  return (value) => apply(rule.parse(value));
}

/** By key, a function that checks a value from a page, stores it and puts it into effect. */
export function createSettingWriters(effects: SettingEffects): ReadonlyMap<string, SettingWriter> {
  // The Record type makes the compiler demand a writer for every settable key, so a new setting
  // cannot be forgotten here. Rules with nullable or optional also let a page send null or
  // undefined.
  const writers: Record<keyof SettableValues, SettingWriter> = {
    notificationsEnabled: writer(z.boolean(), (enabled) => {
      // Storing comes first, so no notification appears if the setter throws.
      setNotificationsEnabled(enabled);
      // The first notification is what makes the operating system ask for permission.
      if (enabled)
        effects.showNotification('Notifications enabled', 'You will be notified when tasks complete.');
    }),
    autoCapitalisation: writer(z.boolean(), setAutoCapitalisation),
    sendMessageKey: writer(z.enum(SEND_MESSAGE_KEYS), setSendMessageKey),
    spellCheck: writer(z.boolean(), setSpellCheck),
    toolCallsExpandedByDefault: writer(z.boolean(), setToolCallsExpandedByDefault),
    keepAwake: writer(z.boolean(), (enabled) => {
      // The page's key is keepAwake, while the setter uses the longer name.
      setKeepAwakeWhileRunning(enabled);
      effects.setKeepAwake(enabled);
    }),
    zoomLevel: writer(z.number(), (factor) => effects.applyZoom(setZoomLevel(factor))),
    dictationToggleShortcut: writer(z.string().min(1), setDictationToggleShortcut),
    onboardingStep: writer(z.enum(ONBOARDING_STEPS), setOnboardingStep),
    onboardingSessionId: writer(z.string().optional(), (sessionId) =>
      setConfigValue('onboardingSessionId', sessionId),
    ),
    phoneCallsEnabled: writer(z.boolean(), setPhoneCallsEnabled),
    phoneCallProvider: writer(z.enum(PHONE_CALL_PROVIDERS), setPhoneCallProvider),
    vapiPhoneNumberId: writer(z.string().nullable(), setLocalVapiPhoneNumberId),
    vapiAssistantId: writer(z.string().nullable(), setLocalVapiAssistantId),
    tasksAlphaEnabled: writer(z.boolean(), setTasksAlphaEnabled),
    thinCloudEnabled: writer(z.boolean(), setThinCloudEnabled),
    codeModeEnabled: writer(z.boolean(), setCodeModeEnabled),
    defaultEffort: writer(z.enum(EFFORT_OPTIONS), setDefaultEffort),
    defaultContextWindowBeforeCompaction: writer(
      z.literal(contextWindowsBeforeCompaction).nullable(),
      setDefaultContextWindowBeforeCompaction,
    ),
  };
  // In a Map, a lookup of "toString" finds nothing, where a plain object would return an inherited
  // function.
  return new Map(Object.entries(writers));
}
