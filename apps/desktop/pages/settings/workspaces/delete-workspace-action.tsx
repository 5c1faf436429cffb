/*
 * Offers a delete button and the dialog that must be confirmed before anything is deleted.
 * Confirming deletes the workspace, refreshes the workspace list and then closes the dialog. While
 * that runs, the pending flag disables the button and changes the wording of both button and
 * dialog.
 */
import { useState } from 'react';
import { resource } from '../../bridge-client/requests';
import { useWorkspaces } from '../../stores/workspace/workspace-hooks';
import { reportActionFailure } from '../../telemetry/report-action-failure';
import { useAsyncAction } from '../../telemetry/use-async-action';
import { appToast } from '../../ui/app-toast';
import { Button } from '../../ui/button';
import { ConfirmDialog } from '../../ui/confirm-dialog';

export function DeleteWorkspaceAction({
  workspaceId,
  workspaceName,
}: {
  workspaceId: string;
  /**
   * Used for the texts only; the deletion itself goes by workspaceId.
   */
  workspaceName: string;
}) {
  // The list is needed for its length: the button is disabled when one workspace or none is left.
  const { workspaces, onRefreshWorkspaces } = useWorkspaces();
  const [open, setOpen] = useState(false);
  const { trigger, pending } = useAsyncAction(async () => {
    try {
      await resource('workspaces', 'delete', { workspaceId });
      await onRefreshWorkspaces();
      appToast.error(`Deleted workspace "${workspaceName}"`);
      // Reached only after both awaited calls have succeeded. When one fails, the dialog stays
      // open, so the user can try again or cancel.
      setOpen(false);
    } catch (error) {
      reportActionFailure('Failed to delete workspace', 'workspace_delete_failed', error);
    }
  });

  return (
    <>
      <Button
        variant="outline"
        size="sm"
        className="text-destructive-text"
        disabled={workspaces.length <= 1 || pending}
        onClick={() => setOpen(true)}
      >
        {pending ? 'Deleting...' : 'Delete Workspace'}
      </Button>
      <ConfirmDialog
        open={open}
        onOpenChange={setOpen}
        title="Delete Workspace"
        description={`Delete “${workspaceName}”? This removes the workspace from Ostral and deletes its chats, with the documents and pictures that were made in them, the earlier versions of your own files that were kept, its unsent drafts, workflows, automations, tasks, labels, saved lists, the agent’s notes, connected apps and MCP servers. Files in folders of your own stay. This cannot be undone.`}
        confirmLabel={pending ? 'Deleting...' : 'Delete'}
        destructive
        pending={pending}
        onConfirm={() => trigger()}
      />
    </>
  );
}
