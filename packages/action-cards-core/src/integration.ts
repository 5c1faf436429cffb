import { z } from 'zod';
import type { AccountSlug, ActionCardPresentation, ActionKind, CardContext, CardParams } from './action-card';
import type { PreparationError } from './card-errors';
import type { ResolutionReason } from './events';
import type { CreateContext, EditContext, ExecuteContext } from './hook-contexts';
import type { KnownActionKind } from './manifest';
import type { Result } from './result';
import type { SendError } from './send-error';

/** Reads the conversation that a card shows. Runs once, after the card or the edit is stored. */
export type ContextFetcher = () => Promise<CardContext>;

/** A patch that is slow to compute. The card is written at once and the patch follows. */
export type DeferredParams = () => Promise<CardParams>;

export type PreparedCard = {
  params: CardParams;
  contextFetcher?: ContextFetcher;
  deferredParams?: DeferredParams;
} & (
  | { status: 'pending'; accountSlug?: AccountSlug; resolutionReason?: ResolutionReason }
  | { status: 'awaiting_auth'; accountSlug: AccountSlug }
);

export interface ParamChange {
  /** A key of the params, or "accountSlug" for a switch of account. */
  field: string;
  value: unknown;
}

export interface EditOutcome {
  /** Complete, not a patch. */
  params: CardParams;
  /** The edit routed the card to `accountSlug`, which is not connected. */
  status?: 'awaiting_auth';
  accountSlug?: AccountSlug;
  resolutionReason?: ResolutionReason;
  contextFetcher?: ContextFetcher;
  deferredParams?: DeferredParams;
}

export interface ExecuteReceipt {
  vendorId?: string;
  /** These two stay on the card, so that the backend can watch the thread for a reply. */
  messageId?: string;
  threadId?: string;
  sentAt: Date;
}

export type CreateResult = Result<PreparedCard, PreparationError>;
export type EditResult = Result<EditOutcome, PreparationError>;
export type ExecuteResult = Result<ExecuteReceipt, SendError>;

/** All that is particular to one kind of card. A hook that takes `Params` gets only what `paramsSchema` gave. */
export interface ActionCardIntegration<Params extends CardParams = CardParams> {
  kind: KnownActionKind;
  paramsSchema: z.ZodType<Params>;
  /** The plain record inside `paramsSchema`, where that converts older shapes first. */
  paramsBodySchema?: z.ZodObject;
  /** Keys that the system or the user sets, and the agent must not. */
  derivedFields: readonly string[];
  /** Keys whose change may re-route the card, and so goes through `onEdit`. */
  routingFields?: readonly string[];
  /** Whether a send that ran out of time can be repeated without sending twice. */
  retryOnTimeoutIsSafe: boolean;
  /** The time budget of a send without files; 30 seconds when absent. */
  timeoutMs?: number;
  /** Also gets params that no longer validate. */
  present(
    kind: ActionKind,
    params: CardParams,
    context: CardContext | null,
  ): ActionCardPresentation | undefined;
  /** Runs again for a parked card when its account may have been connected. */
  onCreate(params: Params, context: CreateContext): Promise<CreateResult>;
  /** `current` may be the user's unfinished draft, so it is not validated. */
  onEdit?(change: ParamChange, current: CardParams, context: EditContext): Promise<EditResult>;
  onExecute(params: Params, context: ExecuteContext): Promise<ExecuteResult>;
}

/** Checks an integration against the contract where it is declared. */
export function defineIntegration<Params extends CardParams>(
  integration: ActionCardIntegration<Params>,
): ActionCardIntegration<Params> {
  return integration;
}

/** The schema of the fields that the agent may set. */
export function agentFacingSchema({
  kind,
  paramsSchema,
  paramsBodySchema,
  derivedFields,
}: ActionCardIntegration): z.ZodObject {
  const body = paramsBodySchema ?? paramsSchema;
  if (!(body instanceof z.ZodObject))
    throw new Error(`${kind} converts its params, so it needs a paramsBodySchema`);
  return z.object(
    Object.fromEntries(Object.entries(body.shape).filter(([key]) => !derivedFields.includes(key))),
  );
}
