/*
 * Turns RPC calls about action cards into calls on the card service. Handlers check their
 * parameters with a zod schema before the service sees them, pass on typed ids, and wrap the
 * outcome in an `ok` envelope. Staging differs: it answers bad input with a failure or a rejection
 * instead of throwing, and returns the outcome of `stageFile` as it is.
 */
import { fail, ok } from '@ostral/contract/envelope';
import type { ActionCardsRpc } from '@ostral/contract/rpc/action-cards';
import { ActionCardId, AttachmentId, WorkspaceId } from '@ostral/ids/kinds';
import { z } from 'zod';
import { resolvePickedFile } from '../../files/picked-files';
import type { Handlers } from '../../ipc/handlers';
import type { ActionCardService } from '../service/action-card-service';
import { rejectFile } from '../service/stage-file';

/**
 * Ids are plain strings here so that the two kinds of bad input get different answers: an empty or
 * missing id ends as `input_invalid`, a malformed one as `invalid_id`.
 */
const stageInput = z.object({
  actionCardId: z.string().min(1),
  workspaceId: z.string().min(1),
  handle: z.string().min(1),
  filename: z.string().optional(),
  mimeType: z.string().optional(),
});

const cardInput = z.object({ actionCardId: ActionCardId.schema, workspaceId: WorkspaceId.schema });
const attachmentInput = z.object({ actionCardId: ActionCardId.schema, attachmentId: AttachmentId.schema });

export function createActionCardRpcs({
  actionCardService,
}: {
  actionCardService: Pick<
    ActionCardService,
    'stageFile' | 'findFile' | 'listChangedFiles' | 'findSentAnswer' | 'refreshThread'
  >;
}): Handlers<ActionCardsRpc> {
  return {
    'actionCards.stageAttachment': async (params) => {
      const input = stageInput.safeParse(params).data;
      if (!input) return fail('input_invalid', 'actionCardId, workspaceId, and handle are required');
      const { actionCardId: id, workspaceId, handle, ...named } = input;
      if (!ActionCardId.is(id) || !WorkspaceId.is(workspaceId))
        return rejectFile('invalid_id', 'Invalid action card or workspace id');
      // The caller names the file by a handle, never by a path. A handle that no longer resolves
      // is rejected together with the card's ids.
      const path = resolvePickedFile(handle);
      return path
        ? actionCardService.stageFile({ id, workspaceId }, path, named)
        : rejectFile('unknown_handle', 'Could not access the selected file. Please pick it again.', {
            id,
            workspaceId,
          });
    },
    'actionCards.findAttachment': async (params) => {
      // `parse` throws on a bad id, so this call rejects instead of returning a failure envelope.
      // The three handlers below do the same.
      const { actionCardId, attachmentId } = attachmentInput.parse(params);
      return ok({ path: actionCardService.findFile(actionCardId, attachmentId) });
    },
    'actionCards.listChangedFiles': async (params) => {
      const { actionCardId: id, workspaceId } = cardInput.parse(params);
      return ok(await actionCardService.listChangedFiles({ id, workspaceId }));
    },
    'actionCards.findSentAnswer': async (params) => {
      const { actionCardId: id, workspaceId } = cardInput.parse(params);
      return ok({ sentAt: await actionCardService.findSentAnswer({ id, workspaceId }) });
    },
    'actionCards.refreshThread': async (params) => {
      const { actionCardId: id, workspaceId } = cardInput.parse(params);
      // Awaited so that the empty answer means the refresh has ended, and a failed refresh rejects
      // the call.
      await actionCardService.refreshThread({ id, workspaceId });
      return ok({});
    },
  };
}
