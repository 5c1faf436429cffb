import { Refusal } from '../../ipc/refusal';
import type { ChangeFailure } from '../changes/open-target';
import { categoryForLocalMcpPatchError, recoveryForLocalMcpPatchError } from '../failure-mapping';

/** The outcome of a change or check, unless it was refused. */
export function successOrRefusal<Success extends { ok: true }>(outcome: Success | ChangeFailure): Success {
  if (outcome.ok) return outcome;
  const { error, message } = outcome;
  throw new Refusal(categoryForLocalMcpPatchError(error), message, recoveryForLocalMcpPatchError(error));
}
