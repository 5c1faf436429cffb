/*
 * Describes each Tools row as data: where it leads, which route flag selects it, and which hooks
 * supply its badge and waiting dot. SidebarToolsNav filters and draws the entries in array order.
 * The ids double as keys for the arrow-key order in use-sidebar-item-focus, so a new entry needs
 * its id there too, or the arrow keys cannot reach it.
 */
import type { LocalFeatureGateId } from '@ostral/core/gates/local-feature-gates';
import { Brain, LayoutGrid, ListTodo, type LucideIcon, Sparkles, Zap } from 'lucide-react';
import type { RouteViewFlags } from '../keyboard/route-view-flags';
import { useIntegrations, useResource } from '../stores/data/data-hooks';
import { useDataStore } from '../stores/data/data-state';
import { isOpenTask } from '../tasks/model/section-tasks';
import { useIsTaskWaiting } from '../tasks/model/use-which-tasks-wait';
import { useSidebarMemoryFiles } from './pins/memory-files';
import { sidebarNavigation } from './sidebar-navigation';

export interface ToolsEntry {
  id: `nav:${string}`;
  label: string;
  icon: LucideIcon;
  /** The entry is selected while this view is shown. */
  view: keyof RouteViewFlags;
  /**
   * Passed directly as the click handler, so it receives the click event as an argument.
   */
  open: () => void;
  /** The number in the entry's badge. */
  useCount: () => number;
  /** Whether something behind the entry waits for the user. */
  useIsWaiting?: () => boolean;
  /**
   * Left out, the entry is shown regardless of the config.
   */
  gate?: LocalFeatureGateId;
}

/** The Tools navigation, from top to bottom. */
export const TOOLS_ENTRIES: readonly ToolsEntry[] = [
  {
    id: 'nav:home',
    label: 'Tasks',
    icon: ListTodo,
    view: 'isHomeView',
    open: sidebarNavigation.openHome,
    // The filter runs outside the selector, which thus returns the stored list itself; filtering
    // inside would give a new array on every call.
    useCount: () => useDataStore(({ tasks }) => tasks).filter(isOpenTask).length,
    useIsWaiting: useIsTaskWaiting,
    gate: 'tasksAlpha',
  },
  {
    id: 'nav:automations',
    label: 'Automations',
    icon: Zap,
    view: 'isAutomationsView',
    open: sidebarNavigation.openAutomations,
    useCount: () => useResource('automations').data.length,
  },
  {
    id: 'nav:skills',
    label: 'Skills Library',
    icon: Sparkles,
    view: 'isSkillsView',
    open: sidebarNavigation.openSkills,
    useCount: () => useResource('skills').data.length,
  },
  {
    id: 'nav:sources',
    label: 'Connected Apps',
    icon: LayoutGrid,
    view: 'isSourcesView',
    open: sidebarNavigation.openSources,
    // Anything not merely 'available' counts: of three integrations with one 'available', the
    // badge says 2.
    useCount: () => useIntegrations().data.filter(({ status }) => status !== 'available').length,
  },
  {
    id: 'nav:memory',
    label: 'Memory',
    icon: Brain,
    view: 'isMemoryView',
    open: sidebarNavigation.openMemory,
    useCount: () => useSidebarMemoryFiles().files.length,
  },
];
