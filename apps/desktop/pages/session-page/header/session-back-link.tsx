/*
 * Turns the origin stored with the current location into a labelled button that leads back there.
 * The component reads the origin and the project list, a pure function picks the label and the
 * target from them, and a click navigates to that target.
 */
import type { WindowRouteMatch } from '@ostral/contract/routes/window-route';
import { ChevronLeft } from 'lucide-react';
import { navigate, type RouteOrigin, useLocation } from '../../routes/navigation';
import { useDataStore } from '../../stores/data/data-state';
import { Button } from '../../ui/button';
import { WithTooltip } from '../../ui/tooltip';

type Projects = readonly { id: string; name?: string }[];

function resolveSessionBackLink(
  { fromKind, fromId }: RouteOrigin,
  projects: Projects,
): { label: string; target: WindowRouteMatch } | undefined {
  if (fromKind === 'home') return { label: 'Tasks', target: { kind: 'home' } };
  // A project origin without an id names no screen, so it counts as no origin and no button is
  // drawn.
  if (!fromKind || (fromKind === 'project' && !fromId)) return undefined;
  const project = fromKind === 'project' && projects.find(({ id }) => id === fromId);
  if (project)
    return { label: project.name || 'Project', target: { kind: 'project', projectId: project.id } };
  // Other origin kinds end here, and so does a project that is not in the list: for fromId 'p1'
  // with no such project, find gives undefined and the link reads "Dashboard".
  return { label: 'Dashboard', target: { kind: 'home', view: 'dashboard' } };
}

/** Leads back to the screen that the session was opened from, if it was opened from one. */
export function SessionBackLink({ shortcut }: { shortcut?: string | null }) {
  const projects = useDataStore((state) => state.projects);
  const link = resolveSessionBackLink(
    useLocation((location) => location.origin),
    projects,
  );
  if (!link) return null;
  return (
    <WithTooltip content={`Back to ${link.label}`} shortcut={shortcut} side="bottom">
      <Button
        variant="ghost"
        size="xs"
        className="-ml-2 text-muted-foreground"
        onClick={() => navigate(link.target)}
      >
        <ChevronLeft />
        <span className="max-w-45 truncate">{link.label}</span>
      </Button>
    </WithTooltip>
  );
}
