/*
 * Lets the user choose a project, or create one by name, in a popover or as a bare list. The
 * projects come from the store, and the search and creation are left to SearchOrCreateCombobox,
 * which passes a created project to onSelect just like a picked one.
 */
import type { TaskProject } from '@ostral/core/tasks/project';
import { type ReactNode, useState } from 'react';
import { useDataStore } from '../../stores/data/data-state';
import { Popover, PopoverPanel, PopoverTrigger } from '../../ui/popover';
import { projectsClient } from '../actions/projects-client';
import { ProjectGlyph } from '../icons/project-glyph';
import { SearchOrCreateCombobox } from './search-or-create-combobox';

interface ProjectChoice {
  currentProjectId: string | null;
  /**
   * May return a promise; the combobox awaits it before it clears the field and closes.
   */
  onSelect: (project: TaskProject) => unknown;
}

/** The active projects, and the current one even when it is archived, so that a task can be taken out of it. */
export function ProjectCombobox({ currentProjectId, ...handlers }: ProjectChoice & { onClose: () => void }) {
  const projects = useDataStore((state) => state.projects);
  // With an archived project as the current one, that project is listed and other archived ones
  // are not. onSelect and onClose travel in handlers.
  return (
    <SearchOrCreateCombobox
      items={projects.filter(({ id, archived }) => !archived || id === currentProjectId)}
      selectedIds={currentProjectId ? [currentProjectId] : []}
      renderLeading={({ icon }) => <ProjectGlyph icon={icon} />}
      inputAriaLabel="Search or create project"
      emptyWhenNoItemsLabel="No projects yet — type a name to create one."
      onCreate={(name) => projectsClient.create({ name })}
      {...handlers}
    />
  );
}

/** Its child is the button that opens it. */
export function ProjectPicker({ children, ...choice }: ProjectChoice & { children: ReactNode }) {
  // Held here so that a finished pick can close the popover through onClose.
  const [open, setOpen] = useState(false);
  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger asChild>{children}</PopoverTrigger>
      <PopoverPanel align="end" aria-label="Project" className="w-64 p-1">
        <ProjectCombobox {...choice} onClose={() => setOpen(false)} />
      </PopoverPanel>
    </Popover>
  );
}
