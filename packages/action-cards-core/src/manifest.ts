import type { ActionKind } from './action-card';
import {
  type AttachmentLimits,
  EMAIL_ATTACHMENT_LIMITS,
  MESSAGING_ATTACHMENT_LIMITS,
} from './params/attachments';

/** What a card sends. It decides how the card is drawn and worded. */
export type CardShape = 'email' | 'message' | 'invitation' | 'call' | 'event';

interface ActionKindManifest {
  shape: CardShape;
  /** Names the platform in the transcript's short rows. */
  label: string;
  /** The integration whose display name and logo the card shows. */
  platformSlug: string;
  /** The app's tools through which the card goes out. The agent is refused them: it would send what nobody approved. */
  sendTools: readonly string[];
  /** Whether a sent card can be answered, so that its session waits for the reply. */
  takesReplies: boolean;
  /** Keys of the params that the agent must not set. */
  derivedFields: readonly string[];
  attachments: AttachmentLimits | null;
}

/** All that the main process, the pages and the backend know of each kind, said once. */
const ACTION_CARD_MANIFEST = {
  gmail_send: {
    shape: 'email',
    label: 'Gmail',
    platformSlug: 'gmail',
    sendTools: ['gmail_send_message'],
    takesReplies: true,
    derivedFields: ['mailbox', 'signature', 'attachments', 'replyAddressees'],
    attachments: EMAIL_ATTACHMENT_LIMITS,
  },
  outlook_send: {
    shape: 'email',
    label: 'Outlook',
    platformSlug: 'outlook',
    sendTools: ['outlook_send_message'],
    takesReplies: true,
    derivedFields: ['mailbox', 'attachments', 'toOverride', 'replyAddressees'],
    attachments: EMAIL_ATTACHMENT_LIMITS,
  },
  slack_send: {
    shape: 'message',
    label: 'Slack',
    platformSlug: 'slack',
    sendTools: ['slack_send_message'],
    takesReplies: true,
    derivedFields: ['attachments'],
    attachments: MESSAGING_ATTACHMENT_LIMITS,
  },
  twitter_send: {
    shape: 'message',
    label: 'X',
    platformSlug: 'twitter',
    sendTools: ['twitter_send_dm', 'twitter_start_dm'],
    takesReplies: true,
    derivedFields: [],
    attachments: null,
  },
  whatsapp_send: {
    shape: 'message',
    label: 'WhatsApp',
    platformSlug: 'whatsapp',
    sendTools: ['whatsapp_send_message', 'whatsapp_start_chat'],
    takesReplies: true,
    derivedFields: ['attachments'],
    attachments: MESSAGING_ATTACHMENT_LIMITS,
  },
  telegram_send: {
    shape: 'message',
    label: 'Telegram',
    platformSlug: 'telegram',
    sendTools: ['telegram_send_message', 'telegram_start_chat'],
    takesReplies: true,
    derivedFields: ['attachments'],
    attachments: MESSAGING_ATTACHMENT_LIMITS,
  },
  instagram_send: {
    shape: 'message',
    label: 'Instagram',
    platformSlug: 'instagram',
    sendTools: ['instagram_send_message', 'instagram_start_chat'],
    takesReplies: true,
    derivedFields: ['attachments'],
    attachments: MESSAGING_ATTACHMENT_LIMITS,
  },
  imessage_send: {
    shape: 'message',
    label: 'iMessage',
    platformSlug: 'imessage',
    // Sent on the user's Mac.
    sendTools: [],
    takesReplies: true,
    derivedFields: ['sendAs'],
    attachments: null,
  },
  linkedin_send: {
    shape: 'message',
    label: 'LinkedIn',
    platformSlug: 'linkedin',
    sendTools: ['linkedin_send_message', 'linkedin_start_chat'],
    takesReplies: true,
    derivedFields: ['attachments'],
    attachments: MESSAGING_ATTACHMENT_LIMITS,
  },
  linkedin_invite: {
    shape: 'invitation',
    label: 'LinkedIn',
    platformSlug: 'linkedin',
    sendTools: ['linkedin_send_invitation'],
    takesReplies: false,
    derivedFields: [],
    attachments: null,
  },
  phone_call: {
    shape: 'call',
    label: 'Phone call',
    platformSlug: 'phone',
    // Placed through the phone provider, which is no connected app.
    sendTools: [],
    takesReplies: false,
    derivedFields: [],
    attachments: null,
  },
  google_calendar_create_event: {
    shape: 'event',
    label: 'Google Calendar',
    platformSlug: 'google-calendar',
    sendTools: ['gcal_create_event'],
    takesReplies: false,
    derivedFields: [],
    attachments: null,
  },
} as const satisfies Record<ActionKind, ActionKindManifest>;

type Manifest = typeof ACTION_CARD_MANIFEST;

/** The kinds that this version can send. */
export type KnownActionKind = keyof Manifest;
export type CardPlatform = Manifest[KnownActionKind]['platformSlug'];
export type SendTool = Manifest[KnownActionKind]['sendTools'][number];
/** The platforms on which the user writes, and so has a style. */
export type StylePlatform = Exclude<Manifest[KnownActionKind], { shape: 'call' | 'event' }>['platformSlug'];

type KnownManifest = ActionKindManifest & { platformSlug: CardPlatform };

const rows = Object.values(ACTION_CARD_MANIFEST);
export const KNOWN_ACTION_KINDS = Object.keys(ACTION_CARD_MANIFEST) as KnownActionKind[];

export const SEND_TOOLS: ReadonlySet<string> = new Set(rows.flatMap<string>(({ sendTools }) => sendTools));

export const STYLE_PLATFORMS: readonly StylePlatform[] = [
  ...new Set(rows.flatMap((row) => (row.shape === 'call' || row.shape === 'event' ? [] : row.platformSlug))),
];

export function manifestForKind(kind: ActionKind): KnownManifest | undefined {
  const manifest: Record<ActionKind, KnownManifest> = ACTION_CARD_MANIFEST;
  return Object.hasOwn(manifest, kind) ? manifest[kind] : undefined;
}

export function derivedFieldsForKind(kind: ActionKind): readonly string[] {
  return manifestForKind(kind)?.derivedFields ?? [];
}
