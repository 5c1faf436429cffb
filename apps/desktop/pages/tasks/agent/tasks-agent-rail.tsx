/*
 * Draws the fixed column at the right edge of the window: the sprite, the Home view switch and the
 * recent projects. The rail is centred vertically, so its height decides where the sprite at its
 * top ends up. `railHeight` therefore feeds both the rail's own style and `railAnchor`, which the
 * bar uses to place the pill and the cards.
 */
import type { TaskProject } from '@ostral/core/tasks/project';
import { LayoutDashboard, ListChecks, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { navigate } from '../../routes/navigation';
import { IconButton } from '../../ui/icon-button';
import { type HomeView, switchHomeView } from '../home/home-view';
import { ProjectGlyph } from '../icons/project-glyph';

const VIEWS = [
  { id: 'list', label: 'List', Icon: ListChecks },
  { id: 'dashboard', label: 'Dashboard', Icon: LayoutDashboard },
] as const;

const GROUP = 'flex min-w-0 flex-col rounded-full bg-popover-solid p-1 shadow-minimal *:rounded-full';

/**
 * With no recents the height is 50 + 66 = 116. With three it is 116 + 14 + 4 * 28 + 10 = 252, the
 * fourth 28 being the clear button, which puts the anchor at 50vh - 108px. The 66 counts even
 * where the view switch is absent, so the sprite does not jump between Home and the other pages. A
 * change to the size of the buttons or the gaps has to be made here too.
 */
const railHeight = (recentCount: number) =>
  50 + 66 + (recentCount > 0 ? 14 + (recentCount + 1) * 28 + 10 : 0);

/** How far from the top of the window the sprite is: the pill and the cards line up with it. */
export const railAnchor = (recentCount: number) => `calc(50vh + ${18 - railHeight(recentCount) / 2}px)`;

function RecentProjectButton({
  project: { id, name, icon },
  isCurrent,
}: {
  project: TaskProject;
  /**
   * Sets `aria-current`, which also lifts the button from half to full opacity.
   */
  isCurrent: boolean;
}) {
  return (
    <IconButton
      label={name}
      aria-current={isCurrent ? 'page' : undefined}
      className="animate-pop-in text-foreground opacity-50 hover:opacity-100 focus-visible:opacity-100 aria-[current]:opacity-100"
      onClick={() => navigate({ kind: 'project', projectId: id })}
    >
      <ProjectGlyph icon={icon} name={name} className="text-[15px]" />
    </IconButton>
  );
}

interface TasksAgentRailProps {
  sprite: ReactNode;
  /** Only on Home, which alone has the switch. */
  view?: HomeView;
  recents: readonly TaskProject[];
  currentProjectId?: string;
  onClearRecents: () => void;
}

export function TasksAgentRail({
  sprite,
  view,
  recents,
  currentProjectId,
  onClearRecents,
}: TasksAgentRailProps) {
  // The column itself ignores the pointer and only its children take it, so clicks in the gaps
  // reach the page beneath.
  return (
    <aside
      aria-label="Tasks agent"
      className="pointer-events-none fixed top-1/2 right-6 z-panel flex w-9 -translate-y-1/2 flex-col items-center gap-3.5 *:pointer-events-auto"
      style={{ height: railHeight(recents.length) }}
    >
      {sprite}
      {view && (
        <fieldset aria-label="Home view" className={GROUP}>
          {VIEWS.map(({ id, label, Icon }) => (
            <IconButton key={id} label={label} aria-pressed={view === id} onClick={() => switchHomeView(id)}>
              <Icon />
            </IconButton>
          ))}
        </fieldset>
      )}
      {recents.length > 0 && (
        <nav aria-label="Recent projects" className={GROUP}>
          {recents.map((project) => (
            <RecentProjectButton
              key={project.id}
              project={project}
              isCurrent={project.id === currentProjectId}
            />
          ))}
          <IconButton label="Clear recent projects" onClick={onClearRecents}>
            <X className="size-3" />
          </IconButton>
        </nav>
      )}
    </aside>
  );
}
