/*
 * Defines the inputs of the tools that create, change, withdraw and list action cards, with
 * descriptions that tell the model how to fill them. Only the create shape depends on the
 * integrations: agentFacingBranches picks those on offer, and buildCreateInputShape takes both the
 * allowed kinds and the displayed fields from that one map, so the two stay in step. Params are
 * open objects in create and update alike, which means that a wrong field name passes here and has
 * to be caught later.
 */
import type { ActionKind } from '@ostral/action-cards-core/action-card';
import {
  AWAIT_REPLY_MAX_TIMEOUT_HOURS,
  awaitWindowHoursSchema,
} from '@ostral/action-cards-core/awaited-reply';
import { agentFacingSchema } from '@ostral/action-cards-core/integration';
import type { IntegrationRegistry } from '@ostral/action-cards-core/registry';
import { ACTION_CARD_STATUS_VALUES } from '@ostral/action-cards-core/status';
import { z } from 'zod';

/**
 * Bounds only a limit that is given: 201 is rejected, not lowered to 200, and leaving the limit
 * out sets no bound here.
 */
const LIST_ACTION_CARDS_MAX_LIMIT = 200;

/** The fields that the agent may set, by kind. */
export type AgentFacingBranches = ReadonlyMap<string, z.ZodObject>;

export function agentFacingBranches(
  integrations: IntegrationRegistry,
  kinds: readonly ActionKind[],
): AgentFacingBranches {
  // A requested kind that no integration provides is left out without an error. The registry's
  // order carries over to the enum and to the branches shown to the model.
  const offered = integrations.list().filter(({ kind }) => kinds.includes(kind));
  return new Map(offered.map((integration) => [integration.kind, agentFacingSchema(integration)]));
}

/**
 * Shows the model the fields of every kind, but takes any: the card's own kind has the last word, so that a wrong field
 * gets the errors of that kind alone.
 */
function declaredParams(branches: AgentFacingBranches) {
  const anyOf = [...branches].map(([kind, schema]) => {
    // The input side describes what a caller has to send, so a field with a default is not listed
    // as required. $schema goes because each result becomes a branch inside a larger schema.
    const { $schema: _, ...fields } = z.toJSONSchema(schema, { io: 'input' });
    return { title: kind, ...fields };
  });
  // The metadata reaches the generated JSON Schema but plays no part in parsing, which checks only
  // that the value is an object.
  return z.looseObject({}).meta({ anyOf });
}

export function buildCreateInputShape(branches: AgentFacingBranches) {
  return {
    kind: z.enum([...branches.keys()]),
    params: declaredParams(branches),
    accountSlug: z
      .string()
      .optional()
      .describe(
        'Optional routing hint — the connected account slug, such as gmail-2, to dispatch this card through. Each account has an MCP server of that name. Use it when the user names a specific account; leave it unset to let the integration resolve the account from the sender, or fall through to the single-account default.',
      ),
    awaitWindowHours: awaitWindowHoursSchema
      .optional()
      .describe(
        `Optional override (hours, max ${AWAIT_REPLY_MAX_TIMEOUT_HOURS}) for the awaited-reply window. An awaited reply arms automatically when a reply-capable card is sent — you are woken when the window lapses, or earlier when a reply is noticed. Set this only when you already know the recipient needs more or less than the ~12h default.`,
      ),
  };
}

/**
 * Shared by dismiss and update. It carries back the mark from a changed_by_user answer, so a first
 * call leaves it out.
 */
const seen = z
  .string()
  .optional()
  .describe('Only for a second try, after an answer that told you what the user has changed and named this.');

export const dismissInputShape = {
  id: z.string().min(1).describe('The action card id to withdraw.'),
  seen,
};

export const updateInputShape = {
  id: z.string(),
  params: z
    .looseObject({})
    .describe("The fields to change, as create_action_card takes them for the card's kind."),
  accountSlug: z
    .string()
    .optional()
    .describe(
      'Optional — change the card to dispatch from a different connected account. The integration re-validates the slug and drops any state tied to the previous account (e.g. a stale reply thread). Omit to keep the current routing.',
    ),
  seen,
};

/**
 * The lower bounds matter because filterActionCards treats an empty string or a zero as no filter:
 * sinceHours 0 would match cards of any age instead of none.
 */
export const listInputShape = {
  statuses: z
    .array(z.enum(ACTION_CARD_STATUS_VALUES))
    .optional()
    .describe(
      "Action card statuses to include. Omit for the outstanding set ['pending','awaiting_auth','failed']. Use ['dismissed','executed'] to check what the user already declined or sent in prior runs.",
    ),
  kind: z
    .string()
    .min(1)
    .optional()
    .describe(
      "Restrict to a single action kind, e.g. 'gmail_send' or 'slack_send'. Heartbeat sweeps focused on one medium should pass this so other media don't show up as noise.",
    ),
  recipient: z
    .string()
    .min(1)
    .optional()
    .describe(
      'Case-insensitive substring match, word by word, against the card\'s resolved recipient label and raw destination (the displayed `recipient`, destination chat/recipient labels, params.to, cc and bcc, the attendees of an event, plus legacy params.recipients entries). Answers questions such as "did I already draft a reply to ada@example.com?"',
    ),
  sinceHours: z
    .number()
    .positive()
    .optional()
    .describe('Only include cards created, or sent, within the last N hours. Useful for short-window dedup.'),
  limit: z
    .int()
    .positive()
    .max(LIST_ACTION_CARDS_MAX_LIMIT)
    .optional()
    .describe(
      `Maximum number of cards to return (cap ${LIST_ACTION_CARDS_MAX_LIMIT}). Omit to keep every match.`,
    ),
};
