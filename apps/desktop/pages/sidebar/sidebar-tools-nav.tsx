/*
 * Turns the static TOOLS_ENTRIES table into navigation rows. SidebarToolsNav drops the entries
 * whose feature gate is off, and each remaining one becomes a ToolsRow, which runs the entry's own
 * hooks for its count and waiting state. The focus props from the footer pass through to each
 * button under the entry's id.
 */
import { isLocalFeatureGateEnabledFromConfig } from '@ostral/core/gates/local-feature-gates';
import { useRouteViewState } from '../keyboard/use-route-view-state';
import { useConfig } from '../stores/data/data-hooks';
import { SidebarNavItem } from './sidebar-nav-item';
import { SidebarHeading } from './sidebar-row';
import { TOOLS_ENTRIES, type ToolsEntry } from './tools-entries';
import type { GetSidebarItemProps } from './use-sidebar-item-focus';

/**
 * Stands in for a missing useIsWaiting, so that ToolsRow makes the same hook calls in every
 * render.
 */
const isNeverWaiting = () => false;

interface SidebarToolsNavProps {
  getSidebarItemProps: GetSidebarItemProps;
}

/**
 * Each entry needs a component of its own because useCount and useIsWaiting are hooks: called in
 * the parent's loop, their number would change with the gates. The key on entry.id keeps a row
 * tied to one entry.
 */
function ToolsRow({ entry, getSidebarItemProps }: SidebarToolsNavProps & { entry: ToolsEntry }) {
  const { id, icon, label, view, open, useCount, useIsWaiting = isNeverWaiting } = entry;
  const count = useCount();
  const isWaiting = useIsWaiting();
  const isSelected = useRouteViewState()[view];
  return (
    <SidebarNavItem
      icon={icon}
      label={label}
      count={count}
      isWaiting={isWaiting}
      isSelected={isSelected}
      onClick={open}
      {...getSidebarItemProps(id)}
    />
  );
}

/** In a low window the rows become one line of icons, which leaves the height to the session list. */
export function SidebarToolsNav({ getSidebarItemProps }: SidebarToolsNavProps) {
  const { data: config } = useConfig();
  // An entry without a gate always passes. Dropping a row unmounts it, which also takes it out of
  // the arrow-key order.
  const entries = TOOLS_ENTRIES.filter(
    ({ gate }) => !gate || isLocalFeatureGateEnabledFromConfig(gate, config),
  );
  return (
    <nav aria-label="Tools" className="shrink-0 px-2 py-1 low-window:flex low-window:gap-0.5">
      <SidebarHeading className="low-window:sr-only">Tools</SidebarHeading>
      {entries.map((entry) => (
        <ToolsRow key={entry.id} entry={entry} getSidebarItemProps={getSidebarItemProps} />
      ))}
    </nav>
  );
}
