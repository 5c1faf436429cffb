/*
 * Lists, creates, changes and deletes the labels of one workspace, which every call has to name.
 */
import type { LabelConfig } from '@ostral/core/labels/label-config';

export interface LabelsResource {
  list: { params: { workspaceId: string }; result: LabelConfig[] };
  create: { params: { workspaceId: string; input: { name: string; icon?: string } }; result: LabelConfig };
  /** An "update" answers the changed label, a "reorder" all labels. */
  update: {
    params:
      | { workspaceId: string; type: 'update'; labelId: string; input: { name?: string; icon?: string } }
      | { workspaceId: string; type: 'reorder'; orderedIds: string[] };
    /**
     * The type does not link the result to the kind of update, so a caller has to tell the array
     * from the single label itself.
     */
    result: LabelConfig | LabelConfig[];
  };
  delete: { params: { workspaceId: string; labelId: string }; result: { strippedSessions: number } };
}
