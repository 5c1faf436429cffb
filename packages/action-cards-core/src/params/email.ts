import { z } from 'zod';
import { normalizeRecipients } from '../recipients';
import { describeAttaching, EMAIL_ATTACHMENT_LIMITS, emailAttachmentsSchema } from './attachments';
import { emailDestination, reviveLegacyEmailParams } from './email-destination';

const recipients = z.string().transform(normalizeRecipients);

function emailBodySchema(provider: string) {
  return z.object({
    destination: emailDestination.describe(
      'Where the email goes. Use { mode: "reply", messageId } to answer a message inside its thread, or { mode: "new_thread", to, subject } to start a new one. A "Re:" subject without a messageId silently breaks threading — pick the mode explicitly.',
    ),
    message: z
      .string()
      .default('')
      .describe(`The email body. ${describeAttaching(EMAIL_ATTACHMENT_LIMITS)}`),
    cc: recipients.optional(),
    bcc: recipients
      .optional()
      .describe(
        'For people who do not know each other, such as customers or parents: in `to` and `cc` each sees the addresses of all. `to` then holds the user’s own.',
      ),
    sender: z
      .string()
      .optional()
      .describe(
        `The connected ${provider} account to send from, given as that account's own email address. Required when multiple ${provider} accounts are connected — omitting it then fails create as \`ambiguous_account\`. Omit it only when a single ${provider} account is connected.`,
      ),
    /** The account's own address as it was drafted. Another mailbox may have taken the account's place since. */
    mailbox: z.string().optional(),
    attachments: emailAttachmentsSchema.optional(),
    /** For the preview only: the addresses that the provider gives a reply, by the answered message's headers. */
    replyAddressees: z.string().optional(),
  });
}

export const gmailSendBodySchema = emailBodySchema('Gmail').extend({
  /** HTML, as the card shows it. The send looks it up again, if it can. */
  signature: z.string().optional(),
});

export const outlookSendBodySchema = emailBodySchema('Outlook').extend({
  /** Who gets a reply. */
  toOverride: z.string().optional(),
});

export const gmailSendParamsSchema = z.preprocess(reviveLegacyEmailParams, gmailSendBodySchema);
export const outlookSendParamsSchema = z.preprocess(reviveLegacyEmailParams, outlookSendBodySchema);

export type EmailParams = z.infer<ReturnType<typeof emailBodySchema>>;
