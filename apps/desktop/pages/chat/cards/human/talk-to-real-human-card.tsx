/*
 * Offers a live chat or a scheduled call with support, and asks for a report before either.
 * Choosing one stores it as the pending action, which opens the dialog with a description already
 * filled in. Sending passes the action and the text to `onSubmitSupportReport`; the card itself
 * never opens the link.
 */
import { Calendar, LifeBuoy, type LucideIcon, MessageCircle } from 'lucide-react';
import { useState } from 'react';
import { ReportDialog } from '../../../help/report-dialog';
import { Button } from '../../../ui/button';
import { defaultDescription, type HandoffRequest } from './handoff-request';

/** What a build says of its support. Any of it can be missing. */
export interface SupportContact {
  name?: string;
  role?: string;
  avatarSrc?: string;
  liveChatUrl?: string;
  scheduleCallUrl?: string;
}

export interface SupportAction {
  label: string;
  url: string;
}

interface TalkToRealHumanCardProps {
  request: HandoffRequest;
  contact: SupportContact;
  /** Answers whether the report was sent. */
  onSubmitSupportReport: (action: SupportAction, description: string) => Promise<boolean>;
}

function availabilityText({ name, role, liveChatUrl, scheduleCallUrl }: SupportContact): string {
  // One link is enough to count as set up. The button for the other stays disabled.
  if (!liveChatUrl && !scheduleCallUrl) return 'Live support is not set up in this build of Ostral.';
  // A name without a role leaves no stray comma, because empty parts are filtered out. A role
  // without a name is not shown.
  return name
    ? `Currently on call: ${[name, role].filter(Boolean).join(', ')}`
    : 'Send a short report, then pick it up with support.';
}

export function TalkToRealHumanCard({ request, contact, onSubmitSupportReport }: TalkToRealHumanCardProps) {
  // Also decides whether the dialog is open: undefined means closed.
  const [pendingAction, setPendingAction] = useState<SupportAction>();
  // Outlives the dialog, so a draft is still there when the user closes it and chooses again.
  const [description, setDescription] = useState('');
  const [submitting, setSubmitting] = useState(false);
  const closeDialog = () => setPendingAction(undefined);

  function select(action: SupportAction) {
    setPendingAction(action);
    // Only a blank draft gets the default. Someone who wrote a text for the live chat and then
    // picks the call keeps that text.
    if (!description.trim()) setDescription(defaultDescription(request));
  }

  async function submit() {
    if (!pendingAction) return;
    setSubmitting(true);
    // When the answer is false, the dialog stays open with its text, and the user can send again.
    if (await onSubmitSupportReport(pendingAction, description.trim())) {
      closeDialog();
      // With the draft cleared, the next choice starts from the default description again.
      setDescription('');
    }
    setSubmitting(false);
  }

  // A plain function that returns markup. Declared as a component in here, it would be a new type
  // at each render, and React would mount the buttons anew. The check of `url` in the handler also
  // narrows its type for `select`.
  const actionButton = (label: string, Icon: LucideIcon, url: string | undefined) => (
    <Button size="sm" variant="outline" disabled={!url} onClick={() => url && select({ label, url })}>
      <Icon className="size-3.5" />
      {label}
    </Button>
  );

  return (
    <section
      data-component="talk-to-real-human-card"
      className="flex w-full flex-wrap items-center gap-3 rounded-xl bg-card p-3 shadow-minimal"
    >
      <span className="grid size-10 shrink-0 place-items-center overflow-hidden rounded-lg bg-muted">
        {contact.avatarSrc ? (
          <img src={contact.avatarSrc} alt={contact.name ?? ''} className="size-10 object-cover" />
        ) : (
          <LifeBuoy className="size-5 text-muted-foreground" />
        )}
      </span>
      <div className="min-w-0 flex-1 basis-48">
        <h3 className="truncate font-medium text-base">Get help from a real human</h3>
        <p className="text-muted-foreground text-xs">{availabilityText(contact)}</p>
      </div>
      <div className="flex gap-1.5">
        {actionButton('Live chat', MessageCircle, contact.liveChatUrl)}
        {actionButton('Schedule call', Calendar, contact.scheduleCallUrl)}
      </div>
      <ReportDialog
        open={pendingAction !== undefined}
        title="Share context first"
        explanation={`Ostral will send this conversation, app version, recent errors, and relevant logs so ${contact.name || 'support'} can help faster.`}
        question="What should I know?"
        sendLabel="Send report and continue"
        text={description}
        isSending={submitting}
        onTextChange={setDescription}
        onSend={submit}
        onClose={closeDialog}
      />
    </section>
  );
}
