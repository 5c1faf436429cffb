/*
 * Turns a card from the backend's JSON into the one the app works with. The schema decides first
 * whether it can be read: an unknown status or a missing creation date fails it, while unreadable
 * params, send errors or optional dates give way to a substitute. The integration registered for
 * its kind then shapes the params, and the presentation comes last, as it is made from those
 * params and the revived context.
 */
import type {
  ActionCard,
  ActionCardPresentation,
  CardContext,
  CardParams,
} from '@ostral/action-cards-core/action-card';
import { reviveContextMessage } from '@ostral/action-cards-core/context-message';
import type { ActionCardIntegration } from '@ostral/action-cards-core/integration';
import { fallbackPresentation } from '@ostral/action-cards-core/presentation';
import type { IntegrationRegistry } from '@ostral/action-cards-core/registry';
import { sendErrorSchema } from '@ostral/action-cards-core/send-error';
import { ACTION_CARD_STATUS_VALUES } from '@ostral/action-cards-core/status';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isRecord } from '@ostral/core/json/is-record';
import { ActionCardId, WorkspaceId } from '@ostral/ids/kinds';
import { z } from 'zod';
import { warn } from './service-log';

/** Loose, so that fields of a newer backend are carried along. */
export const wireCard = z.looseObject({
  id: ActionCardId.fromUuidSchema,
  workspaceId: WorkspaceId.fromUuidSchema,
  sessionId: z.string().nullable().default(null),
  kind: z.string(),
  status: z.enum(ACTION_CARD_STATUS_VALUES),
  params: z.record(z.string(), z.unknown()).catch({}),
  context: z.unknown().optional(),
  accountSlug: z.string().nullable().default(null),
  sendError: sendErrorSchema.nullable().default(null).catch({ class: 'unknown' }),
  createdAt: z.coerce.date(),
  changedAt: z.coerce.date().optional().catch(undefined),
  sentAt: z.coerce.date().optional().catch(undefined),
  latestEventCreatedAt: z.coerce.date(),
});

/**
 * Takes a bare list of messages, or a record that holds them with a label. Entries that are no
 * records are dropped, and a context of another shape becomes null.
 */
function reviveCardContext(context: unknown): CardContext | null {
  const revive = (messages: unknown[]) => messages.filter(isRecord).map(reviveContextMessage);
  if (Array.isArray(context)) return revive(context);
  if (!isRecord(context) || !Array.isArray(context.messages)) return null;
  const conversationLabel = typeof context.conversationLabel === 'string' ? context.conversationLabel : null;
  // The spread comes first, so that the revived messages and the checked label replace the raw
  // ones.
  return { ...context, messages: revive(context.messages), conversationLabel };
}

function presentCard(
  integration: ActionCardIntegration | null,
  kind: string,
  params: CardParams,
  context: CardContext | null,
): ActionCardPresentation {
  // An integration's error costs the card its own presentation, not the card itself.
  try {
    return integration?.present(kind, params, context) ?? fallbackPresentation(kind);
  } catch (error) {
    warn('present threw; using fallback presentation', { kind, message: toErrorMessage(error) });
    return fallbackPresentation(kind);
  }
}

/** Params that no longer validate are kept as stored, so that the card can still be read and dismissed. */
export function reviveCard(raw: z.infer<typeof wireCard>, registry: IntegrationRegistry): ActionCard {
  const integration = registry.get(raw.kind);
  // A failed parse has no data, and neither has a kind without an integration, so both fall back
  // to the raw params.
  const params = integration?.paramsSchema.safeParse(raw.params).data ?? raw.params;
  const context = reviveCardContext(raw.context);
  return { ...raw, params, context, presentation: presentCard(integration, raw.kind, params, context) };
}
