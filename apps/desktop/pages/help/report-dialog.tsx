/*
 * Renders a controlled dialog for describing a problem. The text, the open flag and the sending
 * flag all belong to the caller, who learns of edits, sending and closing through callbacks.
 * Whether the support feature is offered decides both the description shown and the default label
 * of the confirm button.
 */
import { useIsOffered } from '../stores/data/data-hooks';
import { Button } from '../ui/button';
import {
  Dialog,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogPanel,
  DialogTitle,
} from '../ui/dialog';
import { TextArea } from '../ui/text-area';

interface ReportDialogProps {
  open: boolean;
  title: string;
  /** Says what is uploaded along with the text. */
  explanation: string;
  /**
   * Serves as placeholder and as accessible name of the text area, which has no visible label.
   */
  question?: string;
  /**
   * Overrides the default label in both cases, whether the report is sent or saved.
   */
  sendLabel?: string;
  text: string;
  /**
   * Locks the text area and both footer buttons and changes the confirm label.
   */
  isSending?: boolean;
  onTextChange: (text: string) => void;
  onSend: () => void;
  /**
   * Cancel and the dialog's own open changes both end here. The dialog stays up until the caller
   * sets `open` to false.
   */
  onClose: () => void;
}

const KEPT_HERE =
  "The report and a copy of this session are saved on this computer, in backend/bug-reports in Ostral's configuration folder. Nobody receives them unless you pass them on.";

/** Asks the user to describe a problem before a session is sent to support. */
export function ReportDialog({
  open,
  title,
  explanation,
  question = 'What happened?',
  sendLabel,
  text,
  isSending = false,
  onTextChange,
  onSend,
  onClose,
}: ReportDialogProps) {
  // Without support nothing is uploaded, so the caller's explanation gives way to the text about
  // local storage.
  const isReceived = useIsOffered('support');
  return (
    <Dialog open={open} onOpenChange={onClose}>
      <DialogPanel className="max-w-130">
        <DialogHeader>
          <DialogTitle>{title}</DialogTitle>
          <DialogDescription>{isReceived ? explanation : KEPT_HERE}</DialogDescription>
        </DialogHeader>
        <TextArea
          aria-label={question}
          placeholder={question}
          className="min-h-32 resize-none"
          value={text}
          disabled={isSending}
          onChange={(event) => onTextChange(event.target.value)}
        />
        <DialogFooter>
          <Button variant="outline" disabled={isSending} onClick={onClose}>
            Cancel
          </Button>
          <Button disabled={isSending || !text.trim()} onClick={onSend}>
            {isSending ? 'Sending...' : (sendLabel ?? (isReceived ? 'Send report' : 'Save report'))}
          </Button>
        </DialogFooter>
      </DialogPanel>
    </Dialog>
  );
}
