/*
 * An icon button that archives a project or restores it. Its label and icon tell what a click will
 * do, not the present state, and both follow `project.archived`.
 */
import type { TaskProject } from '@ostral/core/tasks/project';
import { Archive, ArchiveRestore } from 'lucide-react';
import { IconButton } from '../../ui/icon-button';
import { projectsClient } from '../actions/projects-client';

export function ProjectArchiveButton({ project }: { project: TaskProject }) {
  return (
    <IconButton
      size="sm"
      className="relative"
      label={project.archived ? 'Restore project' : 'Archive project'}
      onClick={() => projectsClient.toggleArchived(project)}
    >
      {project.archived ? <ArchiveRestore /> : <Archive />}
    </IconButton>
  );
}
