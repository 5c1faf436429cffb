/*
 * Turns an agent's draft into a stored card. The kind picks the integration, whose schema checks
 * the draft and whose `onCreate` prepares it. The backend then stores the result, and the slower
 * extras are started on the card that it returned. A step that fails ends the run with its own
 * error, so nothing is posted before the draft has been checked and prepared.
 */
import type { AccountSlug, ActionCard, ActionKind, CardParams } from '@ostral/action-cards-core/action-card';
import { type ActionCardCreateError, validationFailed } from '@ostral/action-cards-core/card-errors';
import type { CreateResult } from '@ostral/action-cards-core/integration';
import { err, ok, type Result } from '@ostral/action-cards-core/result';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { ActionCardId, type WorkspaceId } from '@ostral/ids/kinds';
import { z } from 'zod';
import { sendWithRetry } from './card-backend';
import { startFollowUps } from './follow-ups';
import type { ServiceContext } from './service-context';
import { warn } from './service-log';
import { draftedText } from './visible-text';

export interface CreateCardInput {
  workspaceId: WorkspaceId;
  sessionId: string | null;
  kind: ActionKind;
  agentParams: CardParams;
  accountSlug?: AccountSlug;
  awaitWindowHours?: number;
  traceId?: string;
}

export async function createCard(
  context: ServiceContext,
  input: CreateCardInput,
): Promise<Result<ActionCard, ActionCardCreateError>> {
  const { workspaceId, sessionId, kind, traceId, awaitWindowHours } = input;
  const integration = context.integrations.get(kind);
  if (!integration) {
    warn('create: unknown kind', { kind });
    return err({ kind: 'unknown_kind' });
  }
  const params = integration.paramsSchema.safeParse(draftedText(input.agentParams));
  if (!params.success) return validationFailed(z.prettifyError(params.error));

  let prepared: CreateResult;
  try {
    // Building the context stands inside the `try` too, so a throw from either call becomes
    // `backend_failed`.
    prepared = await integration.onCreate(
      params.data,
      context.buildCreateContext(workspaceId, input.accountSlug),
    );
  } catch (error) {
    warn('create context/onCreate threw', { kind, message: toErrorMessage(error) });
    return err({ kind: 'backend_failed' });
  }
  if (!prepared.ok) return prepared;

  // Chosen here, so that a retry after a lost answer cannot make a second card.
  const id = ActionCardId.create();
  // The two functions are held back from the payload and handed to the follow-ups, which run them
  // once the card exists.
  const { contextFetcher, deferredParams, ...payload } = prepared.value;
  const written = await sendWithRetry(() =>
    context.backend.create(
      { id, workspaceId },
      { sessionId, kind, traceId },
      { ...payload, awaitWindowHours },
    ),
  );
  if (!written.ok) {
    warn('create POST failed', { kind });
    return err({ kind: 'backend_failed' });
  }
  // Not awaited: the caller gets the card as first stored, perhaps still without its conversation
  // or late params.
  startFollowUps(context, written.value.current, { contextFetcher, deferredParams });
  return ok(written.value.current);
}
