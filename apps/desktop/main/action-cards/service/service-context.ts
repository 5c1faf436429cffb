import type { AccountSlug, ActionCard, ActionKind } from '@ostral/action-cards-core/action-card';
import type { CreateContext, ExecuteContext } from '@ostral/action-cards-core/hook-contexts';
import type { IntegrationRegistry } from '@ostral/action-cards-core/registry';
import type { SentText } from '@ostral/action-cards-core/sent-text';
import type { ActionCardId, WorkspaceId } from '@ostral/ids/kinds';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import type { CardBackend } from './card-backend';
import type { OrderedWork } from './keyed-work';
import type { SendEndings } from './send-endings';
import type { UserChanges } from './user-changes';

/** What became of a card, for the session that drafted it. */
export interface ResolutionNotice {
  sessionId: string | null;
  cardId: ActionCardId;
  actionKind: ActionKind;
  resolution: 'executed' | 'dismissed';
  wakesAgent: boolean;
  /** Tells the card from others of its kind: whom it is for, and about what. */
  title: string;
  /** Dismissed after a send of which nobody knows whether it went out. */
  isUnconfirmed?: boolean;
  /** The fields that the user changed first. */
  changedByUser?: string[];
  awaitedReplyNote?: string;
  replyAwaitedUntil?: number;
  callId?: string;
  /** The session may hear of it only days later. */
  sentAt?: number;
  content?: SentText;
}

export interface HookContexts {
  buildCreateContext(workspaceId: WorkspaceId, accountSlug?: AccountSlug | null): CreateContext;
  buildExecuteContext(card: ActionCard, signal: AbortSignal): ExecuteContext;
}

/** What the operations of the service share. */
export interface ServiceContext extends HookContexts {
  integrations: IntegrationRegistry;
  backend: CardBackend;
  backendFetch: BackendFetch;
  /** By card. Every write replaces the whole params, so none may fall between another's read and its write. */
  paramsWrites: OrderedWork;
  endings: SendEndings;
  userChanges: UserChanges;
}
