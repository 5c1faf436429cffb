/*
 * Serves the labels of a workspace to the page. Each operation validates its parameters, resolves
 * the workspace to its root path, works on the stored labels and, after a change, broadcasts what
 * has become stale. All of this runs inside the callback given to `answer`, so errors in the
 * parameters pass through there as well. Deleting goes further than the label file: automations
 * and sessions that carry the label lose it too.
 */
import type { LabelsResource } from '@ostral/contract/resources/labels';
import { listLabels } from '@ostral/shared/config/labels';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { z } from 'zod';
import type { AutomationService } from '../automations/automation-service';
import { answer } from '../ipc/answer';
import type { ResourceHandlers } from '../ipc/handlers';
import { createLabel, deleteLabel, reorderLabels, updateLabel } from './label-operations';

interface LabelsDeps {
  /** Takes the label off every session of the workspace and answers how many had it. */
  sessionManager: { clearDeletedLabel(workspaceId: string, labelId: string): Promise<number> };
  automationService: Pick<AutomationService, 'list' | 'update'>;
  broadcastInvalidation(resource: 'labels' | 'sessions'): void;
}

/**
 * Trims before it measures, so a text of spaces alone is refused as empty and spaces at the ends
 * do not count towards the maximum.
 */
const text = (maxLength: number) => z.string().trim().min(1).max(maxLength);
const labelId = text(128);
const labelInput = z.object({ name: text(80), icon: text(64).optional() });

const workspaceParams = z.object({ workspaceId: z.string().min(1) });
const createParams = workspaceParams.extend({ input: labelInput });
const deleteParams = workspaceParams.extend({ labelId });
/**
 * An update may change the name, the icon or both, but not nothing. Whether a new order is
 * complete cannot be told here; `reorderLabels` compares it with the stored labels.
 */
const updateParams = z.discriminatedUnion('type', [
  workspaceParams.extend({
    type: z.literal('update'),
    labelId,
    input: labelInput
      .partial()
      .refine(({ name, icon }) => name ?? icon, 'At least one label field must be provided.'),
  }),
  workspaceParams.extend({ type: z.literal('reorder'), orderedIds: z.array(labelId) }),
]);

/**
 * The lookup accepts a name or an id, so callers go on with the `id` and `rootPath` of the
 * workspace that was found.
 */
function requireWorkspace(workspaceId: string) {
  const workspace = getWorkspaceByNameOrId(workspaceId);
  if (!workspace) throw new Error(`Workspace '${workspaceId}' not found`);
  return workspace;
}

export function createLabelsHandler({
  sessionManager,
  automationService,
  broadcastInvalidation,
}: LabelsDeps): ResourceHandlers<LabelsResource> {
  return {
    list: (params) =>
      answer('Failed to load labels', 'unavailable', () =>
        listLabels(requireWorkspace(workspaceParams.parse(params).workspaceId).rootPath),
      ),

    create: (params) =>
      answer('Failed to create label', 'final', () => {
        const { workspaceId, input } = createParams.parse(params);
        const label = createLabel(requireWorkspace(workspaceId).rootPath, input);
        // A label that could not be stored has thrown by now, so nothing is announced for it.
        broadcastInvalidation('labels');
        return label;
      }),

    update: (params) =>
      answer('Failed to update label', 'final', () => {
        const change = updateParams.parse(params);
        const { rootPath } = requireWorkspace(change.workspaceId);
        // Either the labels in their new order or the one updated label, depending on the kind of
        // change.
        const result =
          change.type === 'reorder'
            ? reorderLabels(rootPath, change.orderedIds)
            : updateLabel(rootPath, change.labelId, change.input);
        broadcastInvalidation('labels');
        return result;
      }),

    delete: (params) =>
      answer('Failed to delete label', 'final', async () => {
        const { workspaceId, labelId } = deleteParams.parse(params);
        const workspace = requireWorkspace(workspaceId);
        // Comes first and outside the `try`: an unknown label throws here, before an automation or
        // session is touched and without a broadcast.
        deleteLabel(workspace.rootPath, labelId);
        // From here on the label is gone. An error still travels on to `answer`, but the `finally`
        // block sends both broadcasts before that.
        try {
          // Their next chats would have the label that is given the free id.
          for (const automation of automationService.list(workspace.id))
            if (automation.labelId === labelId)
              automationService.update(workspace.id, automation.id, { labelId: null });
          // The count is awaited, so the broadcasts go out after the sessions have been dealt
          // with.
          return { strippedSessions: await sessionManager.clearDeletedLabel(workspace.id, labelId) };
        } finally {
          // The label is gone even when some sessions could not be updated.
          broadcastInvalidation('labels');
          broadcastInvalidation('sessions');
        }
      }),
  };
}
