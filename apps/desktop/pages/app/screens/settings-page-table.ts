import type { SettingsSubpage } from '@ostral/contract/routes/settings-pages';
import { type ComponentType, lazy } from 'react';

/** The component of each settings page, loaded when it is first shown. Each reads its own data. */
export const SETTINGS_PAGE_COMPONENTS: Partial<Record<SettingsSubpage, ComponentType>> = {
  app: lazy(async () => ({
    default: (await import('../../settings/general/general-settings-page')).GeneralSettingsPage,
  })),
  tasks: lazy(async () => ({
    default: (await import('../../settings/tasks-settings-page')).TasksSettingsPage,
  })),
  preferences: lazy(async () => ({
    default: (await import('../../settings/preferences/preferences-page')).PreferencesPage,
  })),
  heartbeat: lazy(async () => ({
    default: (await import('../../heartbeat/settings/heartbeat-settings-page')).HeartbeatSettingsPage,
  })),
  labels: lazy(async () => ({
    default: (await import('../../settings/labels/labels-settings-page')).LabelsSettingsPage,
  })),
  workspace: lazy(async () => ({
    default: (await import('../../settings/workspaces/workspace-settings-page')).WorkspaceSettingsPage,
  })),
  referrals: lazy(async () => ({
    default: (await import('../../settings/referrals/referrals-settings-page')).ReferralsSettingsPage,
  })),
  'sync-to-web': lazy(async () => ({
    default: (await import('../../settings/sync-to-web/sync-to-web-panel')).SyncToWebPanel,
  })),
  'mobile-companion': lazy(async () => ({
    default: (await import('../../settings/mobile-companion/mobile-companion-settings-page'))
      .MobileCompanionSettingsPage,
  })),
  'mcp-servers': lazy(async () => ({
    default: (await import('../../local-mcp/local-mcp-settings-page')).LocalMcpSettingsPage,
  })),
  usage: lazy(async () => ({ default: (await import('../../settings/usage/usage-page')).UsagePage })),
};
