/*
 * Turns sessions, actions, settings pages, automations, apps, skills, memories and workspaces into
 * rows of one shape for the command palette. Each builder maps its source's record to a
 * PaletteItem, whose id carries a prefix for the kind, so that equal keys from two sources stay
 * apart. Nothing runs while the rows are built: what a row does sits in its onSelect, which closes
 * over the key and calls the router, a store or the action registry. The filter does not search
 * ids, so a key worth typing is repeated in the keywords.
 */
import type { SettingsPage } from '@ostral/contract/routes/settings-pages';
import type { TeamMemory } from '@ostral/core/account/team-memory';
import type { Automation } from '@ostral/core/automations/automation';
import type { Workspace } from '@ostral/core/config/stored-config';
import { toDisplaySlug } from '@ostral/core/integrations/display-slug';
import type { IntegrationListItem } from '@ostral/core/integrations/integration';
import { MEMORY_INDEX_FILE, type MemoryListEntry } from '@ostral/core/memory/memory-file';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { Brain, Clock, Command, LayoutGrid, MessageSquare, Plug, Sparkles, Users, Zap } from 'lucide-react';
import type { ActionRegistry } from '../keyboard/action-registry';
import { formatHotkey } from '../keyboard/hotkey';
import { keyboardActions } from '../keyboard/keyboard-actions';
import { navigate, navigateToSession } from '../routes/navigation';
import { settingsPageIcons } from '../settings/settings-page-icons';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import { sessionStore } from '../stores/session/session-store';
import { tryWorkflow } from '../stores/session/try-workflow';
import { workspaceStore } from '../stores/workspace/workspace-store';
import type { PaletteItem } from './palette-item';

const TEAM_MEMORY_INDEX = 'TEAM_MEMORY';

/** Actions that only make sense as a key press, repeat another, or have items of their own. */
const KEY_ONLY_ACTIONS =
  /^(app\.commandPalette|nav\.(switchWorkspace|nextZone|returnTo|go\w+Alt)|sessionList\.|chat\.)/;

/**
 * Serves current and archived sessions alike; isArchived changes nothing but the category. An
 * empty name falls back to "Untitled", which then is also the text that the filter matches.
 */
export function sessionItem({
  id,
  name,
  preview,
  isArchived,
  lastMessageAt,
}: Pick<SessionListMeta, 'id' | 'name' | 'preview' | 'isArchived' | 'lastMessageAt'>): PaletteItem {
  return {
    id: `session:${id}`,
    label: name || 'Untitled',
    description: preview,
    category: isArchived ? 'Archived' : 'Session',
    icon: MessageSquare,
    time: lastMessageAt,
    onSelect: () => navigateToSession(id),
  };
}

/** Those that the shown screen has a use for. */
export function actionItems({ execute, isAvailable }: ActionRegistry): PaletteItem[] {
  // Availability is asked while the list is built, so the list has to be built anew when the
  // screen changes. The pattern goes by the id's beginning: "chat.send" would be dropped,
  // "app.chat" would not.
  return keyboardActions
    .filter(({ id }) => !KEY_ONLY_ACTIONS.test(id) && isAvailable(id))
    .map(({ id, label, description, defaultHotkey }) => ({
      id: `action:${id}`,
      label,
      description,
      category: 'Action',
      icon: Command,
      shortcut: defaultHotkey && formatHotkey(defaultHotkey),
      isCommand: true,
      onSelect: () => execute(id),
    }));
}

/**
 * The label names what selecting will do, not the present state: with enabled true it reads
 * "Disable Ultrathink".
 */
export function ultrathinkItem(sessionId: string, enabled: boolean): PaletteItem {
  return {
    id: 'session:toggle-ultrathink',
    label: enabled ? 'Disable Ultrathink' : 'Enable Ultrathink',
    description: 'Extended reasoning for complex problems',
    category: 'Action',
    icon: Sparkles,
    isCommand: true,
    // Writes the opposite of the value that the row was built with, not of the one stored at the
    // time of the click. The row must therefore be rebuilt after each change, or a second
    // selection would write the same value again.
    onSelect: () => sessionStore.updateOptions(sessionId, { ultrathinkEnabled: !enabled }),
  };
}

export function settingsItem({ id, label, description }: SettingsPage): PaletteItem {
  // The shared keyword "settings" makes these pages come up together when that word is typed. The
  // id is added because a page's label may use other words.
  return {
    id: `settings:${id}`,
    label,
    description,
    category: 'Setting',
    icon: settingsPageIcons[id],
    keywords: ['settings', id],
    onSelect: () => navigate({ kind: 'settings-subpage', subpage: id }),
  };
}

export function automationItem({ id, name, description }: Automation): PaletteItem {
  // With its hyphens turned into blanks, an id such as "daily-report" is also found as the phrase
  // "daily report", whatever the automation is called.
  return {
    id: `automation:${id}`,
    label: name,
    description,
    category: 'Automation',
    icon: Clock,
    keywords: [id.replaceAll('-', ' ')],
    onSelect: () => navigate({ kind: 'automation', automationId: id }),
  };
}

export function connectedAppItems(integrations: IntegrationListItem[]): PaletteItem[] {
  // Integrations in any other status are left out. Of several connected accounts the first one
  // counts, and the default of an empty list keeps the destructuring from failing where the field
  // is undefined.
  return integrations
    .filter(({ status }) => status === 'connected')
    .map(({ id, name, icon, accountLabel, connectedAccounts: [account] = [] }) => ({
      id: `integration:${id}`,
      label: name,
      description: accountLabel,
      category: 'App',
      icon: Plug,
      ownIcon: { entityType: 'source', identifier: id, iconValue: icon },
      keywords: accountLabel ? [accountLabel] : [],
      // The slug needs an account index; without a listed account it is 0.
      onSelect: () => navigate({ kind: 'source', sourceSlug: toDisplaySlug(id, account?.accountIndex ?? 0) }),
    }));
}

/**
 * Marked as a command because selecting it starts the workflow at once. The filter then wants each
 * typed word at the start of a word: "port" does not bring up a skill named "Weekly report",
 * though it would find a session of that name. The keywords let it be found as "/slug" and by the
 * slug's separate words.
 */
export function skillItem(skill: LoadedSkill): PaletteItem {
  const { slug, metadata, iconPath } = skill;
  return {
    id: `skill:${slug}`,
    label: metadata.name || slug,
    description: metadata.description,
    category: 'Workflow',
    icon: Zap,
    ownIcon: { entityType: 'skill', identifier: slug, iconValue: metadata.icon, iconPath },
    keywords: [`/${slug}`, slug.replaceAll('-', ' ')],
    isCommand: true,
    onSelect: () => void tryWorkflow(skill),
  };
}

export function memoryItems(files: MemoryListEntry[]): PaletteItem[] {
  // The index file is not offered as a memory. Content is passed on so that words inside a memory
  // find it too; the filter divides such a score by ten, so even a full match there gives 0.1,
  // below the 0.5 of a weak match in the name.
  return files
    .filter(({ filename }) => filename !== MEMORY_INDEX_FILE)
    .map(({ filename, name, description, content }) => ({
      id: `memory:${filename}`,
      label: name,
      description,
      content,
      category: 'Memory',
      icon: Brain,
      onSelect: () => navigate({ kind: 'memory', selection: { filename } }),
    }));
}

export function teamMemoryItems(memories: TeamMemory[]): PaletteItem[] {
  // Same shape as the personal memories, but keyed by slug. The prefix and the selection field
  // differ, so a team memory opens as such even if a personal one has the same key.
  return memories
    .filter(({ slug }) => slug !== TEAM_MEMORY_INDEX)
    .map(({ slug, name, description, content }) => ({
      id: `team-memory:${slug}`,
      label: name,
      description,
      content,
      category: 'Team memory',
      icon: Users,
      onSelect: () => navigate({ kind: 'memory', selection: { teamMemory: slug } }),
    }));
}

export function workspaceItem({ id, name }: Pick<Workspace, 'id' | 'name'>): PaletteItem {
  return {
    id: `workspace:${id}`,
    label: name,
    category: 'Workspace',
    icon: LayoutGrid,
    keywords: ['workspace'],
    // The promise is dropped on purpose with void, as onSelect returns nothing for the palette to
    // wait on.
    onSelect: () => void workspaceStore.select(id),
  };
}
