import type { ActionCard, CardParams } from '@ostral/action-cards-core/action-card';
import { manifestForKind } from '@ostral/action-cards-core/manifest';
import type { AttachmentRef } from '@ostral/action-cards-core/params/attachments';
import type { ActionCardCommand } from '@ostral/contract/resources/action-cards';
import { inMailMarkdown } from '@ostral/core/markdown/standard-markdown';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { useMemo } from 'react';
import { getUserErrorMessage } from '../bridge-client/errors';
import { markdownToHtml } from '../rich-content/markdown/copied-text';
import { routedSessionId, useLocation } from '../routes/navigation';
import { mutateResource } from '../stores/data/data-store';
import { sessionStore } from '../stores/session/session-store';
import { rendererErrorReporter } from '../telemetry/error-reporter';
import { appToast, UNTIL_CLOSED } from '../ui/app-toast';
import { toastFailure } from '../ui/toast-failure';
import { writeClipboard } from '../ui/use-copy';
import { flushTyping } from '../ui/use-flush-on-leave';
import { describeSendError } from './describe-send-error';
import { cardDrafts, getCardDraft } from './draft-store';
import type { ActionCardRenderProps } from './render-props';
import { keepInPlace } from './sent-cards';

/** Long enough to be seen, also by somebody who presses "Send" again because nothing seemed to happen. */
const SENT_CARD_LINGER_MS = 1500;

/** Each tells the user of its own failure, and answers whether it succeeded, or the changed card. */
export interface ActionCardHandlers {
  /** Does nothing for a card that this page is sending or has sent. Settles once a sent card has left its place. */
  onSend(card: ActionCard, overrides: CardParams, withChangedFiles?: boolean): Promise<boolean>;
  onChangeAccount(card: ActionCard, accountSlug: string): Promise<boolean>;
  onCommitAttachment(card: ActionCard, op: 'add' | 'remove', ref: AttachmentRef): Promise<boolean>;
  /** Its failures are not shown: the text is still in the card, and saved with the next change or the send. */
  onSaveTyped(card: ActionCard, typed: CardParams): Promise<ActionCard | undefined>;
  onDismiss(card: ActionCard): Promise<void>;
}

function mergeCardParams({ params }: ActionCard, overrides: CardParams): CardParams {
  return withoutUndefined({ ...params, ...overrides });
}

function toastCardFailure(title: string, description: string): void {
  appToast.error(title, { description });
}

/** Answers nothing after a failure, which it has shown under `failureTitle`. */
export async function runCardCommand(
  command: ActionCardCommand,
  failureTitle: string,
  kind?: string,
  showFailure: (title: string, message: string) => void = toastCardFailure,
) {
  try {
    const response = await mutateResource('actionCards', 'run', command);
    if (response.ok) return response.data;
    showFailure(failureTitle, response.error.message);
  } catch (error) {
    rendererErrorReporter.reportError(`Action card ${command.action} failed`, error, {
      'action_card.id': command.id,
      'action_card.kind': kind,
    });
    showFailure(failureTitle, getUserErrorMessage(error) || 'Unknown error');
  }
  return undefined;
}

const failedSendToast = (cardId: string) => `failed-send-${cardId}`;

/** The user may have gone on to another card or chat, so this names the card, stays, and makes its chat unread. */
export function showFailedSend(
  { id, sessionId, presentation }: ActionCard,
  title: string,
  description: string,
): void {
  appToast.error(`${title}: ${presentation.title}`, {
    id: failedSendToast(id),
    description,
    ...UNTIL_CLOSED,
  });
  if (sessionId && sessionId !== routedSessionId(useLocation.getState())) sessionStore.markUnread(sessionId);
}

export function isSendStarted(cardId: string): boolean {
  const { pendingSend, sendResult } = getCardDraft(cardId);
  return pendingSend || sendResult === 'succeeded';
}

function createActionCardHandlers(workspaceId: string): ActionCardHandlers {
  return {
    async onSend(card, overrides, withChangedFiles) {
      const { id, kind, accountSlug } = card;
      if (isSendStarted(id)) return false;
      const leavePlace = keepInPlace(card);
      cardDrafts.setPendingSend(id, true);
      cardDrafts.setSendResult(id, null);
      const params = mergeCardParams(card, overrides);
      appToast.dismiss(failedSendToast(id));
      const showFailure = (title: string, message: string) => showFailedSend(card, title, message);
      const answer = await runCardCommand(
        { action: 'send', id, workspaceId, params, accountSlug, withChangedFiles },
        'Send failed',
        kind,
        showFailure,
      );
      const send = answer && 'outcome' in answer ? answer : undefined;
      if (send?.outcome === 'failed') {
        const { title, message } = describeSendError(send.sendError);
        showFailure(title, message.replace(`${title}: `, ''));
      }
      const isSent = send?.outcome === 'executed';
      if (isSent && send.isUnrecorded) {
        appToast.warning('Sent, but not recorded yet', {
          // Soon the next card is open, which must not be taken for the sent one.
          description:
            'Your last send went out, so do not repeat it. Ostral keeps trying to mark its card as sent.',
        });
      }
      // A failure that the card itself records ends with its next change.
      cardDrafts.setSendResult(id, isSent ? 'succeeded' : send ? null : 'failed');
      cardDrafts.setPendingSend(id, false);
      if (isSent) await new Promise((resolve) => setTimeout(resolve, SENT_CARD_LINGER_MS));
      leavePlace();
      return isSent;
    },

    async onChangeAccount({ id, kind }, value) {
      const command = { action: 'edit', id, workspaceId, field: 'accountSlug', value } as const;
      return Boolean(await runCardCommand(command, 'Could not switch account', kind));
    },

    async onCommitAttachment({ id, kind }, op, ref) {
      const command = { action: 'commitAttachment', id, workspaceId, op, ref } as const;
      return Boolean(await runCardCommand(command, 'Could not save attachment', kind));
    },

    async onSaveTyped({ id, kind }, typed) {
      const command = { action: 'saveTyped', id, workspaceId, typed } as const;
      const saved = await runCardCommand(command, '', kind, () => {});
      return saved && 'params' in saved ? saved : undefined;
    },

    async onDismiss({ id, kind, params }) {
      const text = getCardDraft(id).fields.message ?? params.message;
      // The agent reads there what to bring back.
      await flushTyping();
      if (!(await runCardCommand({ action: 'dismiss', id, workspaceId }, 'Dismiss failed', kind))) return;
      cardDrafts.discard(id);
      appToast.dismiss(failedSendToast(id));
      if (typeof text !== 'string' || !text) return;
      // The user may have written in it, and nothing shows it any more.
      const isMail = manifestForKind(kind)?.shape === 'email';
      const copy = () =>
        void writeClipboard(
          text,
          isMail ? markdownToHtml(inMailMarkdown(text), undefined, 'mail') : undefined,
        ).catch((error: unknown) => toastFailure('Failed to copy', error));
      appToast('Draft dismissed', { action: { label: 'Copy text', onClick: copy } });
    },
  };
}

export function useActionCardHandlers(workspaceId: string): ActionCardHandlers {
  return useMemo(() => createActionCardHandlers(workspaceId), [workspaceId]);
}

/** The render props that are the same on every screen. */
export function bindCardHandlers(
  card: ActionCard,
  handlers: ActionCardHandlers,
): Pick<
  ActionCardRenderProps,
  'card' | 'onChangeAccount' | 'onCommitAttachment' | 'onSaveTyped' | 'onDismiss'
> {
  return {
    card,
    onChangeAccount: (accountSlug) => handlers.onChangeAccount(card, accountSlug),
    onCommitAttachment: (op, ref) => handlers.onCommitAttachment(card, op, ref),
    onSaveTyped: (typed) => handlers.onSaveTyped(card, typed),
    onDismiss: () => void handlers.onDismiss(card),
  };
}
