import { isDeepStrictEqual } from 'node:util';
import type { ActionCard, CardParams } from '@ostral/action-cards-core/action-card';
import { derivedFieldsForKind } from '@ostral/action-cards-core/manifest';
import { emailDestinationView } from '@ostral/action-cards-core/params/email-destination';
import { isTypedByUser } from '@ostral/action-cards-core/params/param-changes';
import { findReplyAddressees } from '@ostral/action-cards-core/reply-addressees';
import { mayHaveGoneOut } from '@ostral/action-cards-core/send-error';
import type { ActionCardStatus } from '@ostral/action-cards-core/status';
import { createSdkMcpServer, type SdkTool, tool } from '@ostral/claude-agent-sdk/tools';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { linkedFilesOf } from '@ostral/core/markdown/file-links';
import { ActionCardId } from '@ostral/ids/kinds';
import { mainLog } from '@ostral/shared/logging/logger';
import { errorResult, jsonResult, type ToolResult } from '@ostral/shared/session-tools/tool-result';
import { z } from 'zod';
import type { ActionCardServerContext, ToolServer } from '../../session-runtime/ports';
import type { ActionCardService } from '../service/action-card-service';
import { describeCreateError, describeDroppedAgentParams, describeEditError } from './error-texts';
import { filterActionCards } from './filter-cards';
import {
  type AgentFacingBranches,
  agentFacingBranches,
  buildCreateInputShape,
  dismissInputShape,
  listInputShape,
  updateInputShape,
} from './input-schemas';

const LIST_ACTION_CARDS_DEFAULT_STATUSES: readonly ActionCardStatus[] = [
  'pending',
  'awaiting_auth',
  'failed',
];

function listDescription({ mode, defaultListScope }: ToolDeps): string {
  const ids = mode === 'full' ? ' This is also where you get the card ids for update_action_card.' : '';
  const scope =
    defaultListScope === 'workspace'
      ? "Every chat's cards are listed, each with the chat that drafted it."
      : "Without a kind or a recipient only this chat's cards are listed, and those of the heartbeat, of automations and of earlier attempts at its task; with one, those of every chat. Each names the chat that drafted it. You cannot change those of the user's other chats.";
  return `List action cards. With no statuses arg, returns the outstanding set (pending, awaiting_auth, failed) — the ones a follow-up create would duplicate or loop on.

Pass \`statuses\` to query other states: ['dismissed','executed'] shows what the user already declined or sent, which keeps a heartbeat sweep from proposing again what a prior run proposed. kind, recipient, sinceHours and limit narrow further.${ids} ${scope}`;
}

const CREATE_DESCRIPTION = `Create an action card for the user to review and approve before dispatch. Use it for any outbound user-visible action: sending email, posting messages, starting phone calls, creating calendar events. The user sees the card with your proposed parameters, and can edit and approve it or dismiss it.

Pick \`kind\` from the listed integrations; \`params\` must match that kind. System-derived fields (account routing, signature) are folded in automatically and must not be set here — but fields the schema exposes, including any routing hints, are yours to set.

To change a card that already exists, call update_action_card — do not create a second card for the same intent.`;

const UPDATE_DESCRIPTION = `Revise an action card the user has not yet sent. Pass the card \`id\` from create_action_card or list_action_cards, and in \`params\` only the fields you are changing — omit every other field entirely, never send a field you are not changing as a blank value. Omitted fields keep their current value, and a blank clears an optional one, such as cc. The user still reviews and sends the revised card.

Always revise with this tool: never create a second card for the same intent.`;

const CANCEL_DESCRIPTION =
  'Stop waiting for a reply to an action card you already sent. Use this when the user no longer wants you to follow up once a response arrives — pass the card `id` from list_action_cards. Has no effect on a card whose await already resolved or was never armed.';

const DISMISS_DESCRIPTION = `Withdraw an action card the user no longer wants sent. Dismissal is terminal and only affects cards not yet sent (pending, awaiting_auth, or failed) — it can never retract a message already sent.

Use it only for a card that the user has explicitly abandoned in chat, or for your own earlier draft when a new card supersedes it and update_action_card cannot fix it. When unsure whether the user still wants a card, leave it pending and let them decide; do not dismiss to tidy up.`;

const DISMISS_REFUSED =
  "backend rejected the dismiss — the card may already be sent, in flight, or no longer dismissable; to check its current state, call list_action_cards with statuses:['executed','dismissed'].";

interface ToolDeps extends ActionCardServerContext {
  service: ActionCardService;
  /** Whose cards a list shows; the calling session's by default. */
  defaultListScope?: 'session' | 'workspace';
  linkToChat?(sessionId: string): string | undefined;
  /** False where the heartbeat, an automation or an earlier attempt at the same task drafted it, or the chat is gone. */
  isOfOtherWork?(card: ActionCard): boolean;
}

/**
 * Whether the session's agent may change the card: one of its own chat, or one that no other
 * chat of the user's is at work on. A chat that began as a run of the heartbeat or of an automation shows those, too.
 */
function isOwn(card: ActionCard, { sessionId, defaultListScope, isOfOtherWork }: ToolDeps): boolean {
  return card.sessionId === sessionId || defaultListScope === 'workspace' || isOfOtherWork?.(card) === false;
}

function chatOf({ sessionId }: Pick<ActionCard, 'sessionId'>, deps: ToolDeps): string {
  if (sessionId === deps.sessionId) return 'this chat';
  return (sessionId && deps.linkToChat?.(sessionId)) || 'another chat';
}

/** The user would look for it above the message that they write here. */
function placeNotes(card: ActionCard, deps: ToolDeps): string[] {
  return card.sessionId === deps.sessionId
    ? []
    : [`The card stays where it was drafted, so lead the user there: ${chatOf(card, deps)}.`];
}

function refuse(toolName: string, text: string): ToolResult {
  return errorResult(`${toolName}: ${text}`);
}

/** Logs the kind of failure only: its text may name a sender or a recipient. */
function reportFailure(toolName: string, error: string, text: string): ToolResult {
  mainLog.warn(`[action-cards] ${toolName} failed`, { error });
  return refuse(toolName, text);
}

function cardResult({ id, status, kind, accountSlug }: ActionCard, notes: string[] = []): ToolResult {
  return jsonResult({
    type: 'action_card',
    id,
    status,
    kind,
    accountSlug,
    ...(notes.length > 0 && { note: notes.join(' ') }),
  });
}

/** An agent may see that another chat of the user's has drafted the same, but only the heartbeat changes that. */
async function withOwnCard(
  toolName: string,
  id: string,
  deps: ToolDeps,
  change: (card: ActionCard) => Promise<ToolResult>,
): Promise<ToolResult> {
  if (!ActionCardId.is(id)) return refuse(toolName, 'invalid card id');
  const found = await deps.service.find(id, deps.workspaceId);
  if (!found.ok)
    return reportFailure(
      toolName,
      found.error,
      found.error === 'card_not_found' ? describeEditError({ kind: found.error }) : 'backend unavailable',
    );
  return isOwn(found.value, deps)
    ? change(found.value)
    : refuse(toolName, `that card belongs to ${chatOf(found.value, deps)}, and can be changed only there`);
}

function withOwnUnsentCard(...[toolName, id, deps, change]: Parameters<typeof withOwnCard>) {
  return withOwnCard(toolName, id, deps, async (card) => {
    if (card.status === 'executed') return refuse(toolName, 'that card was sent');
    if (card.status === 'dismissed') return refuse(toolName, 'that card was dismissed');
    return change(card);
  });
}

/** Whom a mail reaches that answers another: the agent names only the message, and all who are on that get the answer. */
function replyNotes({ params, status }: ActionCard, { destination }: CardParams): string[] {
  if (!emailDestinationView(destination).isReply) return [];
  if (status === 'awaiting_auth')
    return [
      'The user has to reconnect its account first. Then all who are on the answered message get a copy: tell the user if this is not for them.',
    ];
  const addressees = findReplyAddressees(params, null).map(({ address }) => address);
  return [
    addressees.length > 0
      ? `This reply goes to ${addressees.join(', ')}.`
      : 'Whom this reply goes to could not be looked up.',
    params.cc
      ? `Copies go to ${params.cc}: set cc anew, or blank, if it is not for all of them.`
      : 'Nobody gets a copy. If others are on the answered message, or a mailing list, set cc to those whom this is for, too, unless the user got a blind copy, of which they do not know.',
  ];
}

/** Another chat, an automation or the agent itself, before it was asked for something else, may have answered. */
async function otherAnswerNotes(
  card: ActionCard,
  { destination }: CardParams,
  deps: ToolDeps,
): Promise<string[]> {
  if (!destination) return [];
  const others = await deps.service.otherAnswers.list(card);
  return others.map(
    (other) =>
      `The same message has another answer, ${other.status === 'executed' ? 'which was sent' : 'which waits to be sent'}: ${chatOf(other, deps)}. Tell the user, unless they want both.`,
  );
}

/** The agent may take its link for the file itself. */
function linkNotes(written: CardParams): string[] {
  return linkedFilesOf(JSON.stringify(written)).length > 0
    ? [
        'Links to files were left out, since nobody else can open them. Ask the user to attach what is to go along.',
      ]
    : [];
}

/** What an update did besides what it was asked for, and what it did not do, although it succeeded. */
function updateNotes(before: ActionCard, card: ActionCard, changes: CardParams, files: string[]): string[] {
  const fields = Object.keys(changes);
  const left = fields.filter((key) => changes[key] === '' && card.params[key]);
  const lists = fields.filter((key) => Array.isArray(changes[key]));
  const isUnnamed = (key: string) => !fields.includes(key) && !derivedFieldsForKind(card.kind).includes(key);
  // An event that begins later still ends when it did.
  const kept = Object.entries(card.params).filter(
    ([key]) => isUnnamed(key) && !isTypedByUser(card.kind, key),
  );
  // The old sender or thread would lead back to the old account or chat.
  const lost = Object.entries(before.params).filter(
    ([key, value]) =>
      isUnnamed(key) && isTypedByUser(card.kind, key) && !isDeepStrictEqual(value, card.params[key]),
  );
  return [
    ...replyNotes(card, changes),
    ...linkNotes(changes),
    ...(lost.length > 0
      ? [
          `Gone with the old destination or account, so set again what still belongs: ${JSON.stringify(Object.fromEntries(lost))}.`,
        ]
      : []),
    ...(lists.length > 0
      ? [`Replaced whole, so that only what you passed is left: ${lists.join(', ')}.`]
      : []),
    ...(kept.length > 0
      ? [`Not changed, so check that it still fits: ${JSON.stringify(Object.fromEntries(kept))}.`]
      : []),
    ...(files.length > 0
      ? [
          `The user's files go along, which only they can take off the card. Tell them if one no longer fits: ${files.join(', ')}.`,
        ]
      : []),
    ...(left.length > 0 ? [`Left as before, since it cannot be blank: ${left.join(', ')}.`] : []),
  ];
}

/** To the agent a failed card is one to draft again, which is wrong where the first may have arrived. */
function listEntry(
  { id, kind, status, accountSlug, presentation, params, createdAt, sentAt, sendError }: ActionCard,
  files: string[],
) {
  const { platformName: platform, action, targetLabel: recipient, title } = presentation;
  return {
    ...{ id, kind, status, accountSlug, platform, action, recipient, title, params, createdAt, sentAt },
    ...(files.length > 0 && { files }),
    // Why it failed, which the user sees on the card.
    ...(sendError && { sendError }),
    ...(mayHaveGoneOut(sendError) && {
      note: 'It may have gone out. Ask the user to check before you draft it again.',
    }),
  };
}

function listTool(deps: ToolDeps) {
  const { service, workspaceId } = deps;
  const name = 'list_action_cards';
  return tool(name, listDescription(deps), listInputShape, async ({ statuses, ...filters }) => {
    const listed = await service.list({
      workspaceId,
      statuses: statuses ?? LIST_ACTION_CARDS_DEFAULT_STATUSES,
    });
    if (!listed.ok) return reportFailure(name, listed.error, 'backend unreachable');
    // Another chat may have drafted the same reply already.
    const isWide = Boolean(filters.kind ?? filters.recipient);
    const inScope = listed.value.filter((card) => isWide || isOwn(card, deps));
    return jsonResult({
      type: 'action_card_list',
      cards: filterActionCards(inScope, filters, Date.now()).map((card) => ({
        ...listEntry(card, service.nameFiles(card)),
        chat: chatOf(card, deps),
      })),
    });
  });
}

function createTool(deps: ToolDeps, branches: AgentFacingBranches) {
  const { service, workspaceId, sessionId, getTraceId } = deps;
  const name = 'create_action_card';
  return tool(
    name,
    CREATE_DESCRIPTION,
    buildCreateInputShape(branches),
    async ({ kind, params, accountSlug, awaitWindowHours }) => {
      const parsed = branches.get(kind)?.safeParse(params);
      if (!parsed) return refuse(name, describeCreateError({ kind: 'unknown_kind' }));
      if (!parsed.success) return refuse(name, `invalid input — ${z.prettifyError(parsed.error)}`);
      const dropped = Object.keys(params).filter((key) => !Object.hasOwn(parsed.data, key));
      if (dropped.length > 0) return refuse(name, describeDroppedAgentParams(kind, dropped));

      const created = await service.create({
        workspaceId,
        sessionId,
        traceId: getTraceId(),
        kind,
        agentParams: parsed.data,
        accountSlug: accountSlug || undefined,
        awaitWindowHours,
      });
      return created.ok
        ? cardResult(created.value, [
            ...replyNotes(created.value, parsed.data),
            ...(await otherAnswerNotes(created.value, parsed.data, deps)),
            ...linkNotes(parsed.data),
          ])
        : reportFailure(name, created.error.kind, describeCreateError(created.error));
    },
  );
}

function updateTool(deps: ToolDeps) {
  const { service, workspaceId } = deps;
  const name = 'update_action_card';
  return tool(name, UPDATE_DESCRIPTION, updateInputShape, ({ id, params, accountSlug, seen }) =>
    withOwnUnsentCard(name, id, deps, async (card) => {
      try {
        const updated = await service.updateParams(card.id, workspaceId, {
          params,
          accountSlug: accountSlug || undefined,
          seen,
        });
        if (!updated.ok) return reportFailure(name, updated.error.kind, describeEditError(updated.error));
        return cardResult(updated.value, [
          ...placeNotes(card, deps),
          ...updateNotes(card, updated.value, params, service.nameFiles(updated.value)),
          ...(await otherAnswerNotes(updated.value, params, deps)),
        ]);
      } catch (error) {
        return reportFailure(name, 'threw', toErrorMessage(error));
      }
    }),
  );
}

function cancelTool(deps: ToolDeps) {
  const name = 'cancel_awaited_reply';
  const input = { id: z.string().min(1).describe('The action card id whose awaited reply to cancel.') };
  return tool(name, CANCEL_DESCRIPTION, input, ({ id }) =>
    withOwnCard(name, id, deps, async (card) => {
      const answer = await deps.service.cancelAwaitedReply(card.id, deps.workspaceId);
      return answer.ok
        ? jsonResult({ type: 'awaited_reply', id, canceled: answer.value.canceled })
        : reportFailure(name, answer.error, 'backend unavailable');
    }),
  );
}

function dismissTool(deps: ToolDeps) {
  const name = 'dismiss_action_card';
  return tool(name, DISMISS_DESCRIPTION, dismissInputShape, ({ id, seen }) =>
    withOwnUnsentCard(name, id, deps, async (card) => {
      const dismissed = await deps.service.withdraw(card.id, deps.workspaceId, seen);
      if (!dismissed.ok) {
        const { error } = dismissed;
        const isToldFirst = error.kind === 'changed_by_user';
        return reportFailure(name, error.kind, isToldFirst ? describeEditError(error) : DISMISS_REFUSED);
      }
      const { status, kind } = dismissed.value;
      return jsonResult({ type: 'action_card', id, status, kind });
    }),
  );
}

/** The agent can draft, revise and withdraw. No tool sends: only the user does. */
export function createActionCardMcpServer(deps: ToolDeps): ToolServer {
  const tools: SdkTool[] = [listTool(deps)];
  if (deps.mode === 'full') {
    const branches = agentFacingBranches(deps.service.integrations, deps.kinds);
    tools.push(createTool(deps, branches), updateTool(deps), cancelTool(deps), dismissTool(deps));
  }
  // Never behind the tool search: no tool's name holds a word such as "email" or "send" to be found by.
  return createSdkMcpServer({ name: 'action_cards', alwaysLoad: true, tools });
}
