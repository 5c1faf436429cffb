/*
 * A button that shows a project's glyph and opens a popover to pick another emoji or to remove the
 * current icon. Both ways end in `choose`, which hands the new value to the projects client and
 * closes the popover. No copy of the icon is kept here: the glyph and the pressed emoji follow the
 * `project` prop.
 */
import type { TaskProject } from '@ostral/core/tasks/project';
import { X } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../ui/button';
import { cn } from '../../ui/cn';
import { IconButton } from '../../ui/icon-button';
import { FITS_WINDOW, Popover, PopoverPanel, PopoverTrigger } from '../../ui/popover';
import { projectsClient } from '../actions/projects-client';
import { EmojiPicker } from './emoji-picker';
import { ProjectGlyph } from './project-glyph';

interface ProjectIconButtonProps {
  project: TaskProject;
  size?: 'sm' | 'md';
  label?: string;
}

export function ProjectIconButton({
  project,
  size = 'md',
  label = 'Change project icon',
}: ProjectIconButtonProps) {
  const [open, setOpen] = useState(false);

  function choose(icon: string | null): void {
    // Not awaited, so the popover closes at once, whatever the request answers. `null` clears the
    // icon, and the glyph then falls back to the initials of the project's name.
    void projectsClient.setIcon(project, icon);
    setOpen(false);
  }

  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <IconButton label={label} size={size} className="relative text-foreground">
          <ProjectGlyph
            icon={project.icon}
            name={project.name}
            className={size === 'md' ? 'text-lg' : undefined}
          />
        </IconButton>
      </PopoverTrigger>
      <PopoverPanel
        align="start"
        sideOffset={6}
        aria-label="Project icon"
        className={cn(FITS_WINDOW, 'w-70 p-2')}
      >
        <EmojiPicker selected={project.icon} onSelect={choose} />
        {project.icon && (
          <div className="mt-2 border-t pt-2">
            <Button variant="ghost" size="xs" className="w-full justify-start" onClick={() => choose(null)}>
              <X />
              Remove emoji
            </Button>
          </div>
        )}
      </PopoverPanel>
    </Popover>
  );
}
