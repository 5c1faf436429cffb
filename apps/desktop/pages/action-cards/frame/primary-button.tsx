import type { ActionCard, CardParams } from '@ostral/action-cards-core/action-card';
import { attachmentsOf } from '@ostral/action-cards-core/params/attachments';
import { repliedMessageId } from '@ostral/action-cards-core/params/email-destination';
import { mayHaveGoneOut } from '@ostral/action-cards-core/send-error';
import type { ActionCardsRpc } from '@ostral/contract/rpc/action-cards';
import { Check } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { rpc } from '../../bridge-client/requests';
import { Button } from '../../ui/button';
import { ConfirmDialog } from '../../ui/confirm-dialog';
import { heldRevision, isDoublePress } from '../../ui/double-press';
import { Spinner } from '../../ui/spinner';
import { useLatest } from '../../ui/use-latest';
import { repeatsLastSend, showFailedSend } from '../card-handlers';
import type { ActionCardRenderProps } from '../render-props';
import { sendButtonMovedAt } from './card-moves';
import type { CardSendState } from './card-send-state';
import { useShownSince } from './use-shown-since';

export interface PrimaryAction {
  /** What the screen gave the card. */
  host: ActionCardRenderProps;
  /** What the card shows now, which is what a press approves. */
  draft: CardParams;
  primaryLabel: string;
  primaryInFlightLabel?: string;
  primaryCompleteLabel?: string;
  /** The card's own objection, such as an empty field. */
  primaryDisabled: boolean;
  /** The card's own, which comes before all others. */
  question?: QuestionText;
}

interface QuestionText {
  title: string;
  description: string;
  confirmLabel: string;
}

interface Question extends QuestionText {
  /** What the press approved, whatever the card has turned into behind the dialog. */
  send(): void;
  sendAttached?(): void;
}

const NOTHING_CHANGED: ActionCardsRpc['actionCards.listChangedFiles']['result'] = {
  names: [],
  gone: [],
  forOthers: [],
};

/**
 * A file can have been corrected since it was attached, perhaps under a new name, or filled in anew for somebody else. Or
 * the card has gone over to somebody else. Only the user can tell.
 */
async function sendFiles(
  card: ActionCard,
  onSend: ActionCardRenderProps['onSend'],
  draft: CardParams,
  ask: (question: Question) => void,
): Promise<void> {
  const { id: actionCardId, workspaceId } = card;
  const hasFiles = attachmentsOf(card.params).length > 0;
  // The send meets the same failure, and tells of it.
  const { names, gone, forOthers } = hasFiles
    ? await rpc('actionCards.listChangedFiles', { actionCardId, workspaceId }).catch(() => NOTHING_CHANGED)
    : NOTHING_CHANGED;
  const sendAttached = () => onSend(draft);
  if (names.length + gone.length + forOthers.length === 0) return sendAttached();
  const changes = [
    forOthers.length > 0 && `Attached before the agent changed who gets this: ${forOthers.join(', ')}.`,
    names.length > 0 && `Changed since you attached it: ${names.join(', ')}.`,
    gone.length > 0 && `No longer where you attached it from, so it goes as it was then: ${gone.join(', ')}.`,
  ];
  ask({
    description: changes.filter(Boolean).join(' '),
    ...(names.length > 0
      ? {
          title: 'Send the changed file?',
          confirmLabel: 'Send as it is now',
          send: () => onSend(draft, true),
          sendAttached,
        }
      : gone.length > 0
        ? { title: 'Send the file as attached?', confirmLabel: 'Send as attached', send: sendAttached }
        : { title: 'Send the file, too?', confirmLabel: 'Send with the file', send: sendAttached }),
  });
}

/** Another chat, or an automation, may have drafted an answer to the same mail. */
async function findSentAnswer({ id: actionCardId, workspaceId }: ActionCard): Promise<number | undefined> {
  const found = await rpc('actionCards.findSentAnswer', { actionCardId, workspaceId }).catch(() => undefined);
  return found?.sentAt;
}

/**
 * The button that approves a card, through which the keyboard shortcut goes too. A press approves what has stood on the
 * open card for 0.7 s.
 */
export function PrimaryButton({
  host: { card, onSend, onShortcutSendRegister },
  state,
  draft,
  primaryLabel,
  primaryInFlightLabel = 'Sending',
  primaryCompleteLabel = 'Sent',
  primaryDisabled,
  question: ownQuestion,
}: PrimaryAction & { state: CardSendState }) {
  /** Stays while its dialog fades. */
  const [question, setQuestion] = useState<Question>();
  const [isAsking, setIsAsking] = useState(false);
  /** Finding out whether a file has changed can take long, on a slow disk or line. */
  const [isLooking, setIsLooking] = useState(false);
  const inFlight = state.inFlight || isLooking;
  const disabled = primaryDisabled || state.locked || state.switchingAccount || isLooking;
  const shownSince = useShownSince(card, draft, state.switchingAccount);
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);

  function press(pressedAt: number): boolean {
    if (disabled) return false;
    if (isDoublePress(Math.max(shownSince.current, heldRevision.shownAt), pressedAt)) return true;
    const look = (findOut: () => Promise<void>) => {
      setIsLooking(true);
      void findOut().finally(() => setIsLooking(false));
    };
    const send = () => look(() => sendFiles(card, onSend, draft, ask));
    const sendAnswer = () =>
      look(async () => {
        const sentAt = repliedMessageId(card.params) ? await findSentAnswer(card) : undefined;
        if (!sentAt) return sendFiles(card, onSend, draft, ask);
        const time = new Date(sentAt).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' });
        ask({
          title: 'Answer this mail again?',
          description: `You sent another answer to it on ${time}.`,
          confirmLabel: 'Send this one, too',
          send,
        });
      });
    const sendOnce = () => {
      if (!mayHaveGoneOut(card.sendError) && !repeatsLastSend(card, draft)) return sendAnswer();
      ask({
        title: 'Send this again?',
        description: mayHaveGoneOut(card.sendError)
          ? `The last attempt may have gone through. Check in ${card.presentation.platformName} first, or it could arrive twice.`
          : 'The same may just have gone out from another card, so this could be a second one.',
        confirmLabel: 'Send again',
        send,
      });
    };
    if (ownQuestion) ask({ ...ownQuestion, send: sendOnce });
    else sendOnce();
    return true;
  }

  function ask(next: Question): void {
    if (!isShown.current) {
      showFailedSend(card, 'Not sent yet', `${next.description} Open the draft and send it again.`);
      return;
    }
    // Now the question is what has to be read.
    shownSince.current = performance.now();
    setQuestion(next);
    setIsAsking(true);
  }

  function answer(send?: () => void): void {
    if (!isAsking || isDoublePress(shownSince.current)) return;
    setIsAsking(false);
    send?.();
  }

  const latestPress = useLatest(press);
  useEffect(() => {
    onShortcutSendRegister?.(card.id, (pressedAt) => latestPress.current(pressedAt));
    return () => onShortcutSendRegister?.(card.id, null);
  }, [card.id, onShortcutSendRegister, latestPress]);

  const restingLabel = state.executed ? primaryCompleteLabel : primaryLabel;
  return (
    <>
      <Button
        size="sm"
        className="ml-auto shrink-0"
        disabled={disabled}
        data-sends-card
        // In a list of open cards, the next one moves up under the pointer.
        onClick={({ currentTarget, timeStamp }) =>
          isDoublePress(sendButtonMovedAt(currentTarget), timeStamp) || press(timeStamp)
        }
      >
        {inFlight ? <Spinner /> : state.executed && <Check className="size-3.5" />}
        {inFlight ? primaryInFlightLabel : restingLabel}
      </Button>
      <ConfirmDialog
        open={isAsking}
        onOpenChange={() => answer()}
        title={question?.title}
        description={question?.description}
        confirmLabel={question?.confirmLabel}
        alternative={
          question?.sendAttached && {
            label: 'Send as attached',
            onConfirm: () => answer(question.sendAttached),
          }
        }
        confirmDisabled={disabled}
        onConfirm={() => answer(question?.send)}
      />
    </>
  );
}
