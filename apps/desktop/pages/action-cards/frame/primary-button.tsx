import type { CardParams } from '@ostral/action-cards-core/action-card';
import { mayHaveGoneOut } from '@ostral/action-cards-core/send-error';
import { Check } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Button } from '../../ui/button';
import { ConfirmDialog } from '../../ui/confirm-dialog';
import { isDoublePress } from '../../ui/double-press';
import { Spinner } from '../../ui/spinner';
import { useLatest } from '../../ui/use-latest';
import { repeatsLastSend } from '../card-handlers';
import type { ActionCardRenderProps } from '../render-props';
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
}: PrimaryAction & { state: CardSendState }) {
  /** Sends what the press approved, whatever the card has turned into behind the dialog. */
  const [question, setQuestion] = useState<{ send(): void } | null>(null);
  const disabled = primaryDisabled || state.locked || state.switchingAccount;
  const shownSince = useShownSince(card, draft, state.switchingAccount);

  function press(pressedAt: number): boolean {
    if (disabled) return false;
    if (isDoublePress(shownSince.current, pressedAt)) return true;
    const send = () => onSend(draft);
    if (mayHaveGoneOut(card.sendError) || repeatsLastSend(card, draft)) {
      // Now the question is what has to be read.
      shownSince.current = performance.now();
      setQuestion({ send });
    } else send();
    return true;
  }

  function answer(isConfirmed: boolean): void {
    if (!question || isDoublePress(shownSince.current)) return;
    setQuestion(null);
    if (isConfirmed) question.send();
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
        onClick={({ timeStamp }) => press(timeStamp)}
      >
        {state.inFlight ? <Spinner /> : state.executed && <Check className="size-3.5" />}
        {state.inFlight ? primaryInFlightLabel : restingLabel}
      </Button>
      <ConfirmDialog
        open={question !== null}
        onOpenChange={() => answer(false)}
        title="Send this again?"
        description={
          mayHaveGoneOut(card.sendError)
            ? `The last attempt may have gone through. Check in ${card.presentation.platformName} first, or it could arrive twice.`
            : 'The same may just have gone out from another card, so this could be a second one.'
        }
        confirmLabel="Send again"
        confirmDisabled={disabled}
        onConfirm={() => answer(true)}
      />
    </>
  );
}
