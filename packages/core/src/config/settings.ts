import { z } from 'zod';
import { contextWindowsBeforeCompaction } from '../models/context-windows';
import { EFFORT_OPTIONS, FACTORY_DEFAULT_THINKING } from '../models/effort';
import { trimmedText } from '../text/trimmed-text';
import {
  ONBOARDING_STEPS,
  PHONE_CALL_PROVIDERS,
  SEND_MESSAGE_KEYS,
  THEME_FONTS,
  THEME_MODES,
} from './stored-config';
import { ZOOM_DEFAULT, ZOOM_MAX, ZOOM_MIN } from './zoom';

interface Setting<Value> {
  /** Decides what may be stored. It may also correct a value, as the zoom's limits do. */
  schema: z.ZodType<Value>;
  /** Stands for a value that is absent or malformed. */
  default: Value;
}

function setting<Value>(schema: z.ZodType<Value>, defaultValue: NoInfer<Value>): Setting<Value> {
  return { schema, default: defaultValue };
}

const optionalText = setting(z.string().transform(trimmedText).optional(), undefined);

/** The settings that every page can read and change, each stored in "config.json" under its own name. */
export const PAGE_SETTINGS = {
  notificationsEnabled: setting(z.boolean(), true),
  autoCapitalisation: setting(z.boolean(), true),
  sendMessageKey: setting(z.enum(SEND_MESSAGE_KEYS), 'enter'),
  spellCheck: setting(z.boolean(), false),
  dictationToggleShortcut: setting(z.string().min(1), 'ctrl+m'),
  toolCallsExpandedByDefault: setting(z.boolean(), false),
  keepAwakeWhileRunning: setting(z.boolean(), false),
  zoomLevel: setting(
    z.number().transform((factor) => Math.min(ZOOM_MAX, Math.max(ZOOM_MIN, factor))),
    ZOOM_DEFAULT,
  ),

  defaultEffort: setting(z.enum(EFFORT_OPTIONS), FACTORY_DEFAULT_THINKING),
  /** Absent means automatic. */
  defaultContextWindowBeforeCompaction: setting(
    z.literal(contextWindowsBeforeCompaction).optional(),
    undefined,
  ),

  phoneCallsEnabled: setting(z.boolean(), false),
  phoneCallProvider: setting(z.enum(PHONE_CALL_PROVIDERS), 'ostral'),
  // Empty for "none", which the user chose; absent until there was anything to choose.
  vapiPhoneNumberId: setting(z.string().trim().optional(), undefined),
  vapiAssistantId: setting(z.string().trim().optional(), undefined),

  tasksAlphaEnabled: setting(z.boolean(), false),
  codeModeEnabled: setting(z.boolean(), false),
  thinCloudEnabled: setting(z.boolean(), false),

  onboardingStep: setting(z.enum(ONBOARDING_STEPS), 'done'),
  onboardingSessionId: optionalText,
};

export const SETTINGS = {
  ...PAGE_SETTINGS,

  // Pages have these from the `theme` resource.
  colorTheme: setting(z.string(), 'default'),
  themeMode: setting(z.enum(THEME_MODES), 'system'),
  themeFont: setting(z.enum(THEME_FONTS), 'system'),

  /** Whether the agent is offered the research and enrichment tools. */
  fiberEnabled: setting(z.boolean(), true),
  gitBashPath: optionalText,
};

type ValuesOf<Table> = { [Key in keyof Table]: Table[Key] extends Setting<infer Value> ? Value : never };

export type PageSettings = ValuesOf<typeof PAGE_SETTINGS>;
export type Settings = ValuesOf<typeof SETTINGS>;

const rows: { readonly [Key in keyof Settings]: Setting<Settings[Key]> } = SETTINGS;

/** The value in effect, given the content of "config.json". */
export function readSetting<Key extends keyof Settings>(
  config: { readonly [Name in Key]?: unknown } | null,
  key: Key,
): Settings[Key] {
  const stored = rows[key].schema.safeParse(config?.[key]);
  return stored.success ? stored.data : rows[key].default;
}

/** Everything the pages show, given the content of "config.json". */
export function readPageSettings(config: object | null): PageSettings {
  const keys = Object.keys(PAGE_SETTINGS) as (keyof PageSettings)[];
  return Object.fromEntries(keys.map((key) => [key, readSetting(config, key)])) as PageSettings;
}

/** The value as it is to be stored; null removes a setting that may be absent. Throws for one that is not allowed. */
export function checkSetting<Key extends keyof Settings>(key: Key, value: unknown): Settings[Key] {
  const checked = rows[key].schema.safeParse(value ?? undefined);
  if (!checked.success) throw new Error(`Invalid ${key}: ${value}`);
  return checked.data;
}
