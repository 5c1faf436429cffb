/*
 * Words a failed send for the user, as a title and a message chosen by the error's class. Where
 * the send may have gone out after all, the text asks the user to check first, since a blind retry
 * could deliver it twice.
 */
import { mayHaveGoneOut, type SendError } from '@ostral/action-cards-core/send-error';

export interface SendErrorText {
  title: string;
  message: string;
}

export function describeSendError(error: SendError): SendErrorText {
  switch (error.class) {
    case 'auth_revoked':
      return { title: 'Disconnected', message: 'Account disconnected — reconnect and try again.' };
    case 'vendor_rate_limit':
      return { title: 'Rate limited', message: 'Rate limited — wait a moment and retry.' };
    case 'vendor_rejected':
      // Without this case an empty message would end in a bare "Rejected: ".
      if (!error.message) return { title: 'Rejected', message: 'Provider rejected the send.' };
      // The prefix has to repeat the title: `onSend` cuts `${title}: ` from the message, so
      // "Rejected: Bad address" is shown as "Bad address" under its title.
      return mayHaveGoneOut(error)
        ? {
            title: 'Unconfirmed',
            message: `${error.message} — check whether this send went through before trying again.`,
          }
        : { title: 'Rejected', message: `Rejected: ${error.message}` };
    case 'mcp_timeout':
      return {
        title: 'Timed out',
        message: 'Timed out — the send may have already completed. Check before retrying.',
      };
    case 'outcome_unknown':
      return {
        title: 'Unconfirmed',
        message: "We couldn't confirm whether this send went through — check before trying again.",
      };
    case 'not_delivered':
      return {
        title: 'Not delivered',
        message:
          "Couldn't deliver over iMessage — the recipient isn't on iMessage. Send it as a text instead.",
      };
    case 'network_transient':
      return { title: 'Network error', message: 'Network hiccup — try again.' };
    // With an empty reason, `trim` drops the space left at the end.
    case 'validation_rejected':
      // The reason is often the only thing that says what to do, such as turning phone calls on.
      return {
        title: 'Invalid',
        message: `The send didn't pass validation — check the card and try again. ${error.reason}`.trim(),
      };
    // Any class without a case of its own still gets a text.
    default:
      return { title: 'Send failed', message: 'Failed to send — try again.' };
  }
}
