import type { SettingsSubpage } from '@ostral/contract/routes/settings-pages';
import { type ComponentType, lazy } from 'react';

/** The component of each settings page, loaded when it is first shown. Each reads its own data. */
export const SETTINGS_PAGE_COMPONENTS: Partial<Record<SettingsSubpage, ComponentType>> = {
  app: lazy(async () => ({ default: (await import('./general/general-settings-page')).GeneralSettingsPage })),
  tasks: lazy(async () => ({ default: (await import('./tasks-settings-page')).TasksSettingsPage })),
  preferences: lazy(async () => ({
    default: (await import('./preferences/preferences-page')).PreferencesPage,
  })),
  labels: lazy(async () => ({ default: (await import('./labels/labels-settings-page')).LabelsSettingsPage })),
  usage: lazy(async () => ({ default: (await import('./usage/usage-page')).UsagePage })),
};
