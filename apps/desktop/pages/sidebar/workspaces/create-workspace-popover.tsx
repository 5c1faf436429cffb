/*
 * Shows a full-screen form that creates a workspace from a name and an icon. The reducer holds the
 * fields, the picker, the error and the submit status, and nearly everything on screen follows
 * from that state. Submitting marks the creation as started, sends the requests, and hands the new
 * workspace to the parent or shows an error. While it runs, the fields, the button and closing are
 * all blocked, so one submission finishes before another can begin.
 */
import type { Workspace } from '@ostral/core/config/stored-config';
import { type FormEvent, useEffect, useReducer, useRef } from 'react';
import { getUserErrorMessage } from '../../bridge-client/errors';
import { resource, resourceResponse } from '../../bridge-client/requests';
import { FullscreenOverlay } from '../../rich-content/preview/fullscreen-overlay';
import { Button } from '../../ui/button';
import { IconPickerPanel } from '../../ui/icons/icon-picker';
import { NamedIcon } from '../../ui/icons/named-icon';
import { Popover, PopoverTrigger } from '../../ui/popover';
import { Spinner } from '../../ui/spinner';
import { TextInput } from '../../ui/text-input';
import {
  createWorkspaceReducer,
  DEFAULT_WORKSPACE_ICON,
  initialCreateWorkspaceState,
} from './create-workspace-reducer';

interface CreateWorkspacePopoverProps {
  usedIcons: readonly string[];
  onWorkspaceCreated: (workspace: Workspace) => void;
  onClose: () => void;
}

/**
 * Takes two requests, as the create call carries only the name and the icon is set afterwards by
 * the new id. Choosing the default icon saves the second one.
 */
async function createWorkspace(name: string, icon: string): Promise<Workspace> {
  const { workspace } = await resource('workspaces', 'create', { name });
  // The workspace exists by now; one that keeps the default icon is no failure.
  if (icon !== DEFAULT_WORKSPACE_ICON)
    await resourceResponse('workspaces', 'update', { workspaceId: workspace.id, key: 'icon', value: icon });
  return workspace;
}

export function CreateWorkspacePopover({
  usedIcons,
  onWorkspaceCreated,
  onClose,
}: CreateWorkspacePopoverProps) {
  // usedIcons feeds only the initial state; a later change to the prop does not touch the form.
  const [state, dispatch] = useReducer(createWorkspaceReducer, usedIcons, initialCreateWorkspaceState);
  // Both the button and submit test the trimmed name: "  Work " is sent as "Work", and a name of
  // spaces counts as empty.
  const name = state.name.trim();
  const isCreating = state.submitStatus === 'creating';
  const nameField = useRef<HTMLInputElement>(null);

  // Runs on opening and again when a creation ends, since the field is disabled meanwhile and a
  // disabled input cannot hold the focus. After a failure the user can thus correct the name at
  // once.
  useEffect(() => {
    if (isCreating) return;
    // The overlay first takes the focus itself.
    const timer = setTimeout(() => nameField.current?.focus());
    return () => clearTimeout(timer);
  }, [isCreating]);

  async function submit(event: FormEvent): Promise<void> {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    // Repeats the button's own condition, so the handler does not depend on the button being
    // disabled.
    if (!name || isCreating) return;
    dispatch({ type: 'create-started' });
    try {
      // The parent gets the workspace before the form leaves its creating state, so the form is
      // not open for a second submission in between.
      onWorkspaceCreated(await createWorkspace(name, state.selectedIcon));
      dispatch({ type: 'create-finished' });
    } catch (error) {
      // The fallback text also covers an empty message, which would otherwise leave the alert
      // unrendered.
      dispatch({ type: 'create-failed', error: getUserErrorMessage(error) || 'Failed to create workspace' });
    }
  }

  // Closing is ignored during a creation, so the form is still there to show a failure.
  return (
    <FullscreenOverlay
      isOpen
      title="New workspace"
      accessibleTitle="Create workspace"
      onClose={() => isCreating || onClose()}
    >
      <form className="m-auto flex w-80 flex-col gap-3" onSubmit={(event) => void submit(event)}>
        <div className="mb-3 text-center">
          <h1 className="font-semibold text-xl tracking-tight">Create workspace</h1>
          <p className="mt-1 text-muted-foreground">Give your workspace a name to get started.</p>
          <p className="mt-1 text-muted-foreground">
            It has chats, tasks and connected apps of its own. Memory is shared by all workspaces.
          </p>
        </div>
        <div className="flex gap-2">
          <Popover
            open={state.pickerOpen}
            onOpenChange={(open) => dispatch({ type: open ? 'picker-toggled' : 'picker-closed' })}
          >
            <PopoverTrigger asChild>
              <Button variant="outline" size="icon" aria-label="Choose an icon" disabled={isCreating}>
                <NamedIcon name={state.selectedIcon} />
              </Button>
            </PopoverTrigger>
            <IconPickerPanel
              selected={state.selectedIcon}
              onSelect={(icon) => dispatch({ type: 'icon-selected', icon })}
            />
          </Popover>
          <TextInput
            ref={nameField}
            aria-label="Workspace name"
            aria-invalid={state.error !== null}
            placeholder="e.g. Work, Personal"
            value={state.name}
            disabled={isCreating}
            onChange={(event) => dispatch({ type: 'name-changed', name: event.target.value })}
          />
        </div>
        {state.error && (
          <p role="alert" className="text-destructive-text text-xs">
            {state.error}
          </p>
        )}
        <Button type="submit" disabled={!name || isCreating}>
          {isCreating && <Spinner />}
          {isCreating ? 'Creating...' : 'Create'}
        </Button>
      </form>
    </FullscreenOverlay>
  );
}
