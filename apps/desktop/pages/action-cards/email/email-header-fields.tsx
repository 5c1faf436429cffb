/*
 * Draws the sender, recipient and subject lines of an email card, and writes edits back through
 * the draft object, which holds all of their state. The recipients start folded into a summary
 * button, and a press swaps it for the editable rows. Cc and Bcc get their rows once their toggles
 * are on, and the pressed button moves the focus to what it revealed.
 */
import type { ComponentProps, MouseEvent, ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { Button } from '../../ui/button';
import { SteadyTextarea } from '../../ui/steady-textarea';
import { FieldRow } from '../frame/field-row';
import type { EmailDraft } from './use-email-draft';

/**
 * These double as the accessible names by which the Cc and Bcc buttons find their fields, so they
 * must match the labels passed to `reveal`.
 */
const RECIPIENT_LABELS = { to: 'To', cc: 'Cc', bcc: 'Bcc' };

interface EmailProps {
  email: EmailDraft;
}

/** The pressed button gives way to the fields that it reveals, and passes the focus on to the first that `field` selects. */
function revealFields({ currentTarget }: MouseEvent, reveal: () => void, field: string): void {
  // Looked up first, since the reveal can take the button out of the page, and from there
  // `closest` would no longer reach the header.
  const header = currentTarget.closest('[data-email-header]');
  // Renders at once. Otherwise the new fields might not be in the page yet when the next line
  // searches for them.
  flushSync(reveal);
  header?.querySelector<HTMLElement>(field)?.focus();
}

/** Wraps rather than cuts off: the user must see everyone that the mail goes to. */
function RecipientsSummary({ email: { texts, isReply, replyTargetLabel, show } }: EmailProps) {
  const known = isReply ? replyTargetLabel && `Reply to ${replyTargetLabel}` : texts.to.trim();
  // Bcc is left out here, because it keeps a row of its own below the summary.
  const copies = texts.cc.trim();
  return (
    <FieldRow label="To">
      <div className="-mx-1 max-h-24 min-w-0 flex-1 overflow-y-auto">
        <button
          type="button"
          className="focus-ring wrap-anywhere w-full cursor-text rounded-sm px-1 py-1.5 ring-inset text-left text-muted-foreground"
          onClick={(event) =>
            revealFields(event, () => show('recipientsExpanded'), isReply ? 'button' : 'textarea')
          }
        >
          {known ? (
            <span className="text-foreground">{known}</span>
          ) : isReply ? (
            'Reply to thread'
          ) : (
            'Recipients'
          )}
          {copies && `, Cc: ${copies}`}
        </button>
      </div>
    </FieldRow>
  );
}

/** Grows with its text, like the summary. */
function WrappingInput(props: ComponentProps<typeof SteadyTextarea>) {
  // The spread comes last, so a className from a caller would replace this one, not add to it.
  return (
    <SteadyTextarea
      rows={1}
      className="wrap-anywhere field-sizing-content max-h-24 min-w-0 flex-1 resize-none bg-transparent py-1.5 outline-none placeholder:text-muted-foreground"
      {...props}
    />
  );
}

/**
 * Focus turns the row's toggle on for good. By default a row shows only while it has text, so
 * clearing the field would otherwise remove it under the user's cursor. "To" has no such toggle.
 * Leaving the field tidies what was typed.
 */
function RecipientInput({ email, name }: EmailProps & { name: keyof typeof RECIPIENT_LABELS }) {
  return (
    <WrappingInput
      aria-label={RECIPIENT_LABELS[name]}
      placeholder="name@example.com"
      spellCheck={false}
      value={email.texts[name]}
      onFocus={() => name !== 'to' && email.show(name === 'cc' ? 'showCc' : 'showBcc')}
      onChange={({ target }) => email.setText(name, target.value)}
      onBlur={() => email.tidyRecipients(name)}
    />
  );
}

function RecipientRows({ email }: EmailProps) {
  const { showCc } = email.toggles;
  // Gives nothing once the toggle is on. The Bcc button stands in the "To" row until Cc is open,
  // then moves to the Cc row, so there is one at most.
  const reveal = (label: string, toggle: 'showCc' | 'showBcc') =>
    !email.toggles[toggle] && (
      <Button
        variant="ghost"
        size="xs"
        className="text-muted-foreground"
        onClick={(event) => revealFields(event, () => email.show(toggle), `[aria-label="${label}"]`)}
      >
        {label}
      </Button>
    );
  return (
    <>
      <FieldRow label="To">
        {email.isReply ? (
          <span className="wrap-anywhere max-h-24 min-w-0 flex-1 overflow-y-auto py-1.5 text-muted-foreground">
            {email.replyTargetLabel || 'Reply to thread'}
          </span>
        ) : (
          <RecipientInput email={email} name="to" />
        )}
        {reveal('Cc', 'showCc')}
        {!showCc && reveal('Bcc', 'showBcc')}
      </FieldRow>
      {showCc && (
        <FieldRow label="Cc">
          <RecipientInput email={email} name="cc" />
          {reveal('Bcc', 'showBcc')}
        </FieldRow>
      )}
    </>
  );
}

/**
 * The `data-email-header` element has to enclose all the rows, since `revealFields` searches
 * within it, also for the Bcc field that is drawn apart from the others. Line breaks pasted into a
 * subject become single blanks: "Plan", a break and "B" give "Plan B".
 */
export function EmailHeaderFields({ email, from }: EmailProps & { from: ReactNode }) {
  return (
    <div data-email-header>
      {from}
      {email.toggles.recipientsExpanded ? (
        <RecipientRows email={email} />
      ) : (
        <RecipientsSummary email={email} />
      )}
      {/* Also while the others are folded, and stuck: behind a long thread's recipients, it would be out of sight. */}
      {email.toggles.showBcc && (
        <div className="sticky bottom-0 bg-popover-solid">
          <FieldRow label="Bcc">
            <RecipientInput email={email} name="bcc" />
          </FieldRow>
        </div>
      )}
      {!email.isReply && (
        <FieldRow label="Subj">
          <WrappingInput
            aria-label="Subject"
            placeholder="Subject"
            value={email.texts.subject}
            // A subject is one line, however long.
            onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
            onChange={({ target }) => email.setText('subject', target.value.replace(/\s*\n\s*/g, ' '))}
          />
        </FieldRow>
      )}
    </div>
  );
}
