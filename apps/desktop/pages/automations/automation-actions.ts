/*
 * Carries out what the user does to automations: sends the request, refreshes the shared list
 * where needed, and moves the route or shows a toast. Saving and deleting wait for the refreshed
 * list before they navigate. Each failed request ends in a toast; saving and running also rethrow,
 * so that their callers learn of it, while updating and deleting resolve all the same.
 */
import type { Automation } from '@ostral/core/automations/automation';
import type { CreateAutomationInput, UpdateAutomationInput } from '@ostral/core/automations/automation-input';
import { isFeatureCapabilityEnabledFromConfig } from '@ostral/core/gates/feature-capabilities';
import { resource } from '../bridge-client/requests';
import { leaveScreen, navigate } from '../routes/navigation';
import { useDataStore } from '../stores/data/data-state';
import { dataStore } from '../stores/data/data-store';
import { watchForMove } from '../stores/workspace/watch-for-move';
import { workspaceStore } from '../stores/workspace/workspace-store';
import { appToast } from '../ui/app-toast';
import { toastFailure } from '../ui/toast-failure';
import { changesToAutomation } from './editor/automation-form';

export function showAutomation(automationId: string): void {
  navigate({ kind: 'automation', automationId });
}

/**
 * Sends only the fields that differ from `shown`. Without a difference no request is made, and
 * `shown` itself is returned, so the caller still has an id to navigate to.
 */
async function storeEdited(workspaceId: string, shown: Automation, input: CreateAutomationInput) {
  const changes = changesToAutomation(shown, input);
  if (Object.keys(changes).length === 0) return shown;
  return resource('automations', 'update', { workspaceId, id: shown.id, input: changes });
}

/** `shown` is the automation that the user has changed in the editor. Rejects after telling the user, so that the editor stays open. */
export async function saveAutomationFromEditor(
  workspaceId: string,
  shown: Automation | undefined,
  input: CreateAutomationInput,
): Promise<void> {
  // Begun before the request, so that a move during the save or the refresh counts. The question
  // is put only after both, just before navigating.
  const hasMovedOn = watchForMove();
  try {
    const saved = await (shown
      ? storeEdited(workspaceId, shown, input)
      : resource('automations', 'create', { workspaceId, input }));
    // The list has to know the automation before the route names it.
    await dataStore.invalidate('automations');
    if (!hasMovedOn()) showAutomation(saved.id);
  } catch (error) {
    toastFailure('Failed to save automation', error);
    throw error;
  }
}

/**
 * A failure ends with the toast and the promise still resolves, so a caller cannot tell from it
 * whether the change was stored.
 */
export async function updateAutomation(
  workspaceId: string,
  id: string,
  input: UpdateAutomationInput,
): Promise<void> {
  try {
    await resource('automations', 'update', { workspaceId, id, input });
  } catch (error) {
    toastFailure('Failed to update automation', error);
  }
}

export async function deleteAutomation(workspaceId: string, id: string): Promise<void> {
  try {
    await resource('automations', 'delete', { workspaceId, id });
    await dataStore.invalidate('automations');
    // Names the screen to leave as well as the destination: a user who opened another automation
    // during the delete stays there.
    leaveScreen({ kind: 'automation', automationId: id }, { kind: 'automations' });
  } catch (error) {
    toastFailure('Failed to delete automation', error);
  }
}

/** The page stays, since the run appears in its history; the toast leads to the session. */
export async function runAutomationNow(workspaceId: string, id: string): Promise<void> {
  // Taken before the request, to tell a new run from one already under way. Pressed at 5000, a run
  // with `startedAt` 4000 gives 'Already at work', and one with 5200 gives 'Run started'.
  const pressedAt = Date.now();
  try {
    const { sessionId, startedAt, error } = await resource('automations', 'run', { workspaceId, id });
    // An answer without a session counts as a failure. Throwing its error text sends it through
    // the same toast and rethrow as a rejected request.
    if (!sessionId) throw new Error(error);
    // The way back is to Tasks, where those are on.
    const { config } = useDataStore.getState();
    const fromKind = isFeatureCapabilityEnabledFromConfig('tasks.home', config) ? 'home' : undefined;
    // Carries the workspace of the run, since the user may have switched to another one before
    // pressing Open.
    const onClick = () => void workspaceStore.show(workspaceId, { kind: 'session', sessionId }, { fromKind });
    appToast.success(startedAt < pressedAt ? 'Already at work' : 'Run started', {
      id: `automation-run:${id}`,
      action: { label: 'Open', onClick },
    });
  } catch (error) {
    toastFailure('Failed to run automation', error);
    throw error;
  }
}
