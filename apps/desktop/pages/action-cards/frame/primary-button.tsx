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
import { isDoublePress } from '../../ui/double-press';
import { Spinner } from '../../ui/spinner';
import { useLatest } from '../../ui/use-latest';
import { showFailedSend } from '../card-handlers';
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
  /** What the card itself has to warn of. */
  warning?: string;
}

interface Question {
  warnings: string[];
  /** What the press approved, whatever the card has turned into behind the dialog. */
  send(): void;
  /** With files as they were before the user changed them. */
  sendAttached?(): void;
}

type Findings = Partial<
  ActionCardsRpc['actionCards.listChangedFiles']['result'] &
    ActionCardsRpc['actionCards.findSentAnswer']['result']
>;

/** Only the user can tell whether it is meant so. */
function listWarnings(
  { sendError, presentation }: ActionCard,
  ownWarning: string | undefined,
  { names = [], forOthers = [], sentAt }: Findings,
): string[] {
  const time =
    sentAt && new Date(sentAt).toLocaleString(undefined, { dateStyle: 'medium', timeStyle: 'short' });
  return [
    ownWarning,
    mayHaveGoneOut(sendError) &&
      `The last attempt may have gone through. Check in ${presentation.platformName} first, or it could arrive twice.`,
    time && `You sent another answer to this mail on ${time}.`,
    forOthers.length > 0 && `Attached before the agent changed who gets this: ${forOthers.join(', ')}.`,
    names.length > 0 && `Changed since you attached it: ${names.join(', ')}.`,
  ].flatMap((text) => text || []);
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
  warning,
}: PrimaryAction & { state: CardSendState }) {
  /** Stays while its dialog fades. */
  const [question, setQuestion] = useState<Question>();
  const [isAsking, setIsAsking] = useState(false);
  /** Finding out what to warn of can take long, on a slow disk or line. */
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
    if (isDoublePress(shownSince.current, pressedAt)) return true;
    setIsLooking(true);
    void sendOrAsk().finally(() => setIsLooking(false));
    return true;
  }

  /** One question names all that there is to warn of. */
  async function sendOrAsk(): Promise<void> {
    const { id: actionCardId, workspaceId, params } = card;
    const shown = { actionCardId, workspaceId };
    // The send meets the same failures, and tells of them.
    const files =
      attachmentsOf(params).length > 0
        ? await rpc('actionCards.listChangedFiles', shown).catch(() => undefined)
        : undefined;
    const answer = repliedMessageId(params)
      ? await rpc('actionCards.findSentAnswer', shown).catch(() => undefined)
      : undefined;
    const warnings = listWarnings(card, warning, { ...files, ...answer });
    if (warnings.length === 0) return onSend(draft);
    const hasChangedFiles = Boolean(files?.names.length);
    ask({
      warnings,
      send: () => onSend(draft, hasChangedFiles),
      sendAttached: hasChangedFiles ? () => onSend(draft) : undefined,
    });
  }

  function ask(next: Question): void {
    if (!isShown.current) {
      showFailedSend(card, 'Not sent yet', `${next.warnings.join(' ')} Open the draft and send it again.`);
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
        title="Send anyway?"
        description={question?.warnings.map((text) => (
          <span key={text} className="mt-1 block">
            {text}
          </span>
        ))}
        confirmLabel={question?.sendAttached ? 'Send as changed' : 'Send anyway'}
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
