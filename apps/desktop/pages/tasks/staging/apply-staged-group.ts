/*
 * Applies a chosen part of the staged plan to the real tasks. The ops leave the staging first, run
 * as one bulk call against the tasks now in the data store, and whatever was left unapplied is
 * staged again. A toast then reports the result and, where the outcome has a revert, offers an
 * undo whose own result is reported by toast as well.
 */
import { countOf } from '@ostral/core/text/count-of';
import { useDataStore } from '../../stores/data/data-state';
import { appToast } from '../../ui/app-toast';
import { applyBulkOpGroup, type BulkOutcome } from './apply-bulk-ops';
import { getStaging, taskStaging } from './task-staging-store';

const UNDO_TOAST_MS = 5000;

/**
 * With 3 done and 1 failed it reads "3/4; 1 failed".
 */
const tally = ({ succeeded, failures }: BulkOutcome) =>
  `${succeeded}/${succeeded + failures.length}; ${failures.length} failed`;

function reportRevert(outcome: BulkOutcome): void {
  const { succeeded, failures, kept } = outcome;
  const description = kept > 0 ? `Changed since, and kept: ${countOf(kept, 'item')}` : undefined;
  if (failures.length === 0) appToast.success(`Reverted ${countOf(succeeded, 'item')}`, { description });
  else appToast.error(failures[0] || `Revert applied to ${tally(outcome)}`, { description });
}

/** Takes the group out of the staging at once, carries it out, and reports how it went. What failed comes back. */
export async function applyStagedGroup(workspaceId: string, opIndices: readonly number[]): Promise<void> {
  const staging = getStaging(workspaceId);
  if (!staging) return;
  taskStaging.removeOpGroup(opIndices);
  // The indices still fit here: `staging` was read before the removal, which replaced the stored
  // object and left this one as it was.
  const ops = staging.ops.filter((_, index) => opIndices.includes(index));
  const outcome = await applyBulkOpGroup(ops, useDataStore.getState().tasks);
  const { succeeded, failures, revert, unapplied } = outcome;
  if (unapplied.length > 0) taskStaging.addOps(workspaceId, staging.suggestion, unapplied);
  // Without a revert this is undefined, and spreading it adds nothing to the toast.
  const undo = revert && {
    duration: UNDO_TOAST_MS,
    action: { label: 'Undo', onClick: () => void revert().then(reportRevert) },
  };
  // A deleted task, too, can still be read there.
  const isPutAway = ops.some(({ kind }) => kind === 'archive' || kind === 'delete');
  const description = isPutAway ? 'Moved to Completed' : undefined;
  if (failures.length === 0)
    appToast.success(`Applied to ${countOf(succeeded, 'item')}`, { ...undo, description });
  else if (succeeded === 0) appToast.error(failures[0] || 'Change failed');
  else appToast.error(`Applied to ${tally(outcome)}`, { ...undo, description: failures[0] });
}
