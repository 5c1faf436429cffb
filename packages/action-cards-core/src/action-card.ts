import type { ActionCardId, WorkspaceId } from '@ostral/ids/kinds';
import type { ContextMessage } from './context-message';
import type { SendError } from './send-error';
import type { ActionCardStatus } from './status';

/** What a card does, such as "gmail_send". The backend may hold kinds that this version does not know. */
export type ActionKind = string;

/** The display slug of a connected account: "gmail", then "gmail-2". */
export type AccountSlug = string;

export type CardParams = Record<string, unknown>;

export interface ThreadContext {
  /** Oldest first. */
  messages: ContextMessage[];
  /** What the service itself calls the conversation: never the agent's label, which the user checks against it. */
  conversationLabel: string | null;
  /** What the service calls the recipients of a new conversation, by their ids. */
  recipientNames?: Record<string, string>;
}

/** Mail cards hold a bare list, messaging cards a `ThreadContext`. */
export type CardContext = ContextMessage[] | ThreadContext;

export interface ActionCardPresentation {
  platformName: string;
  action: 'email' | 'reply' | 'message' | 'invite' | 'action';
  targetLabel: string | null;
  subject: string | null;
  title: string;
}

/** One outgoing action that the agent drafted and the user has to approve. */
export interface ActionCard {
  id: ActionCardId;
  workspaceId: WorkspaceId;
  sessionId: string | null;
  kind: ActionKind;
  status: ActionCardStatus;
  /** Normalised when they fit the kind's schema, and as they were stored when they do not. */
  params: CardParams;
  context: CardContext | null;
  /** Null for kinds that use no account. */
  accountSlug: AccountSlug | null;
  /** Set while the status is "failed". */
  sendError: SendError | null;
  createdAt: Date;
  /** When its text was last changed. Not every backend says. */
  changedAt?: Date;
  /** Not every backend says. */
  sentAt?: Date;
  latestEventCreatedAt: Date;
  presentation: ActionCardPresentation;
}

/** What a card says, also before it is one. */
export type CardContent = Pick<ActionCard, 'kind' | 'params' | 'context'> &
  Partial<Pick<ActionCard, 'presentation'>>;

export function contextMessages(context: CardContext | null): ContextMessage[] {
  return Array.isArray(context) ? context : (context?.messages ?? []);
}

export function conversationLabel(context: CardContext | null): string | null {
  return Array.isArray(context) ? null : (context?.conversationLabel ?? null);
}

/** Who wrote last. Others may be in the conversation too. */
export function lastSenders(context: CardContext | null): string | undefined {
  const names = contextMessages(context).flatMap(({ fromSelf, senderName }) =>
    fromSelf || !senderName ? [] : senderName,
  );
  return [...new Set(names)].join(', ') || undefined;
}
