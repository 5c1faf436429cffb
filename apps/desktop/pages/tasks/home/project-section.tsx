/*
 * Draws one section of the project list, with its open tasks as children and its completed ones in
 * a paged list beneath. A section may have no project; it then gets an inbox icon and can't be
 * renamed, moved or archived from here.
 */
import { Inbox } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { CollapsibleSection } from '../../ui/collapsible-section';
import { projectsClient } from '../actions/projects-client';
import { ProjectIconButton } from '../icons/project-icon-button';
import { PagedCompletedSection } from '../lists/paged-completed-section';
import { ProjectArchiveButton } from '../lists/project-archive-button';
import type { TaskSection } from '../model/project-sections';

/**
 * The picked props go straight through to CollapsibleSection.
 */
interface ProjectSectionProps
  extends Pick<
    ComponentProps<typeof CollapsibleSection>,
    'persistentChild' | 'autoEditOnMount' | 'onAutoEditConsumed' | 'children'
  > {
  section: TaskSection;
  moveButtons?: ReactNode;
}

export function ProjectSection({ section, moveButtons, children, ...props }: ProjectSectionProps) {
  const { label, project, items, completedItems } = section;
  // The count covers open tasks alone. Archived projects start collapsed, while a section without
  // a project starts open. Renaming uses the project this section was given, not whichever
  // workspace is active when the save happens.
  return (
    <CollapsibleSection
      {...props}
      collapsible
      label={label}
      count={items.length}
      defaultExpanded={!project?.archived}
      onRename={project && (async (name) => Boolean(await projectsClient.rename(project, name)))}
      leading={
        project ? (
          <ProjectIconButton project={project} size="sm" label={`Change ${label} project icon`} />
        ) : (
          <Inbox className="size-3.5 text-muted-foreground" />
        )
      }
      trailing={
        project && (
          <div className="flex opacity-0 transition-opacity focus-within:opacity-100 group-hover/section:opacity-100">
            {moveButtons}
            <ProjectArchiveButton project={project} />
          </div>
        )
      }
    >
      {children}
      <PagedCompletedSection items={completedItems} showProjectMenu={false} />
    </CollapsibleSection>
  );
}
