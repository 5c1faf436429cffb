/*
 * Holds the settings pages in one table, from which the id type, the navigation list and the route
 * check are all derived. An entry added to the table thus becomes a valid route at once, and is
 * listed too unless `hidden` or `needs` holds it back.
 */
import type { BackendFeature } from '@ostral/core/backend/backend-features';

interface SettingsPageDefinition {
  id: string;
  label: string;
  description: string;
  /** Left out of navigation lists; its route still opens. */
  hidden?: boolean;
  /** The page is only listed while the backend offers this. */
  needs?: BackendFeature;
}

const PAGES = [
  { id: 'app', label: 'General', description: 'Notifications, updates, AI connections' },
  // It has nothing to set yet.
  { id: 'tasks', label: 'Tasks', description: 'Task behavior and defaults', hidden: true },
  { id: 'preferences', label: 'Preferences', description: 'Theme, input, personal info' },
  { id: 'heartbeat', label: 'Heartbeat', description: 'Background review schedule' },
  { id: 'workspace', label: 'Workspaces', description: 'Name, icon, working directory' },
  { id: 'labels', label: 'Labels', description: 'Manage session labels' },
  { id: 'usage', label: 'Usage', description: 'Your activity and most-used apps' },
  {
    id: 'referrals',
    label: 'Share Ostral',
    description: 'Invite friends and earn credits',
    needs: 'referrals',
  },
  {
    id: 'sync-to-web',
    label: 'Sync to Web',
    description: 'Copy your skills, memory & automations to Ostral on the web',
    needs: 'syncToWeb',
  },
  { id: 'mcp-servers', label: 'Local MCPs', description: 'Inspect local tool connections' },
  {
    id: 'mobile-companion',
    label: 'Mobile Companion',
    description: 'Connect your phone via SMS / iMessage',
    hidden: true,
  },
] as const satisfies readonly SettingsPageDefinition[];

/**
 * The union comes from the literal ids, which `as const` preserves; `satisfies` checks the entries
 * without widening them to `string`.
 */
export type SettingsSubpage = (typeof PAGES)[number]['id'];

export interface SettingsPage extends SettingsPageDefinition {
  id: SettingsSubpage;
}

export const SETTINGS_PAGES: readonly SettingsPage[] = PAGES;

/**
 * Takes the features that the backend lacks, not those it has. With `['referrals']`, the eleven
 * pages lose two hidden ones and the referrals page, which leaves eight in table order.
 */
export function listSettingsPages(missing: readonly BackendFeature[]): SettingsPage[] {
  return SETTINGS_PAGES.filter(({ hidden, needs }) => !hidden && !(needs && missing.includes(needs)));
}

/**
 * Hidden pages stay in, so `/settings/tasks` is still accepted.
 */
export const VALID_SETTINGS_SUBPAGES = SETTINGS_PAGES.map((page) => page.id);

export function isValidSettingsSubpage(value: unknown): value is SettingsSubpage {
  return VALID_SETTINGS_SUBPAGES.some((id) => id === value);
}
