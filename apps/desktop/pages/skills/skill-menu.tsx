/*
 * Renders the dropdown menu of one skill, from pinning and scheduling to export and deletion, and
 * the popover in which the skill is edited. The menu items hand their work to other modules,
 * except for deletion, which goes over the bridge here, then invalidates the shared skills list
 * and reports the outcome in a toast. The popover sits beside the menu, not inside it, and the two
 * are linked only by an open flag. Everything depends on an active workspace, without which
 * nothing is rendered.
 */
import { buildSlashSkillBadges } from '@ostral/core/agent/slash-commands';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { CalendarClock, Download, Ellipsis, FolderOpen, Info, Pencil, Pin, PinOff } from 'lucide-react';
import { useState } from 'react';
import { scheduleWorkflow } from '../automations/create-request';
import { resource } from '../bridge-client/requests';
import { EditPopover } from '../edit-popover/edit-popover';
import { getEditConfig } from '../edit-popover/edit-popover-config';
import { usePlatformActionsContext } from '../platform/platform-actions';
import { usePinnedWorkflows } from '../sidebar/pins/pin-stores';
import { useResource } from '../stores/data/data-hooks';
import { invalidateResource } from '../stores/data/data-store';
import { useActiveWorkspaceId } from '../stores/workspace/workspace-state';
import { reportActionFailure } from '../telemetry/report-action-failure';
import { appToast } from '../ui/app-toast';
import { DropdownItem, DropdownMenu, DropdownPanel, DropdownTrigger } from '../ui/dropdown-menu';
import { IconButton } from '../ui/icon-button';
import { TwoStepDeleteItem } from '../ui/two-step-delete-item';
import { skillFilePath } from './skill-file';
import { exportWorkflow } from './workflow-tokens';

/**
 * A failure of either request ends in the catch below, where it is reported, so the caller can
 * drop the promise with void.
 */
async function deleteSkill(workspaceId: string, skillSlug: string): Promise<void> {
  try {
    await resource('skills', 'delete', { workspaceId, skillSlug });
    // Awaited ahead of the toast, so that success is announced only once the list has been
    // invalidated.
    await invalidateResource('skills');
    appToast(`Deleted workflow: ${skillSlug}`);
  } catch (error) {
    reportActionFailure('Failed to delete skill', 'skill_delete_failed', error, 'Failed to delete workflow');
  }
}

function DeleteWorkflowItem({ skill, workspaceId }: { skill: LoadedSkill; workspaceId: string }) {
  // An automation counts as a user when its prompt yields at least one badge with this skill as
  // the only candidate. If "Daily" and "Weekly" both do, the note reads "Used by Daily, Weekly";
  // if none does, the item gets no note.
  const users = useResource('automations')
    .data.filter(({ prompt }) => buildSlashSkillBadges(prompt, [skill]).length > 0)
    .map(({ name }) => name);
  return (
    <TwoStepDeleteItem
      label="Delete Workflow"
      note={users.length > 0 ? `Used by ${users.join(', ')}` : undefined}
      onDelete={() => void deleteSkill(workspaceId, skill.slug)}
    />
  );
}

interface SkillMenuProps {
  skill: LoadedSkill;
  onViewDetails: () => void;
  /**
   * Hears of the dropdown opening and closing, not of the edit popover.
   */
  onOpenChange?: (open: boolean) => void;
}

/** A skill's menu button, with the edit popover that one of its items opens. */
export function SkillMenu({ skill, onViewDetails, onOpenChange }: SkillMenuProps) {
  const { slug } = skill;
  const workspaceId = useActiveWorkspaceId();
  const { isPinned, pin, unpin } = usePinnedWorkflows(workspaceId);
  // May be undefined, in which case "Open in Folder" does nothing when chosen.
  const { onRevealInFinder } = usePlatformActionsContext();
  // Kept here, outside the dropdown, so that the popover can stay open after the menu has closed.
  // Its trigger is an empty span in the corner of the wrapper, which gives it a place but nothing
  // to click; the Edit item opens it instead.
  const [editOpen, setEditOpen] = useState(false);
  // Has to stay below the hooks, because React needs the same hooks to run on every render. Past
  // this point the id is a non-empty string, as deletion and export require.
  if (!workspaceId) return null;

  return (
    <div className="relative flex shrink-0">
      <DropdownMenu onOpenChange={onOpenChange}>
        <DropdownTrigger asChild>
          <IconButton label={`Open menu for ${skill.metadata.name}`} tooltip={null} size="sm">
            <Ellipsis />
          </IconButton>
        </DropdownTrigger>
        <DropdownPanel align="end" sideOffset={6}>
          {isPinned(slug) ? (
            <DropdownItem onSelect={() => unpin(slug)}>
              <PinOff />
              Unpin from Sidebar
            </DropdownItem>
          ) : (
            <DropdownItem onSelect={() => pin(slug)}>
              <Pin />
              Pin to Sidebar
            </DropdownItem>
          )}
          <DropdownItem onSelect={() => scheduleWorkflow(skill)}>
            <CalendarClock />
            Schedule this workflow
          </DropdownItem>
          <DropdownItem onSelect={onViewDetails}>
            <Info />
            View Details
          </DropdownItem>
          <DropdownItem onSelect={() => setEditOpen(true)}>
            <Pencil />
            Edit
          </DropdownItem>
          <DropdownItem onSelect={() => onRevealInFinder?.(skillFilePath(skill))}>
            <FolderOpen />
            Open in Folder
          </DropdownItem>
          <DropdownItem onSelect={() => void exportWorkflow(workspaceId, skill)}>
            <Download />
            Download Workflow
          </DropdownItem>
          {/* Deleting acts on the workspace's folder, where it would hit a skill that this one only shadows. */}
          {skill.source === 'workspace' && <DeleteWorkflowItem skill={skill} workspaceId={workspaceId} />}
        </DropdownPanel>
      </DropdownMenu>
      <EditPopover
        modal
        open={editOpen}
        onOpenChange={setEditOpen}
        trigger={<span aria-hidden className="absolute right-0 bottom-0" />}
        secondaryAction={{ label: 'Edit File', filePath: skillFilePath(skill) }}
        {...getEditConfig('skill-instructions', skill.path)}
      />
    </div>
  );
}
