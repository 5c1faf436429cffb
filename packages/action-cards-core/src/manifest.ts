import type { ActionKind } from './action-card';
import {
  type AttachmentLimits,
  EMAIL_ATTACHMENT_LIMITS,
  MESSAGING_ATTACHMENT_LIMITS,
} from './params/attachments';
import type { StylePlatform } from './style-profile';

export interface ActionKindManifest {
  /** Keys of the params that the agent must not set. */
  derivedFields: readonly string[];
  attachments: AttachmentLimits | null;
  stylePlatform: StylePlatform | null;
  /** The integration whose display name the card shows. */
  platformSlug: string;
}

function email(platform: StylePlatform, derivedFields: string[]): ActionKindManifest {
  return {
    derivedFields,
    attachments: EMAIL_ATTACHMENT_LIMITS,
    stylePlatform: platform,
    platformSlug: platform,
  };
}

function messaging(platform: StylePlatform): ActionKindManifest {
  return {
    derivedFields: ['attachments'],
    attachments: MESSAGING_ATTACHMENT_LIMITS,
    stylePlatform: platform,
    platformSlug: platform,
  };
}

function textOnly(platform: StylePlatform, derivedFields: string[] = []): ActionKindManifest {
  return { derivedFields, attachments: null, stylePlatform: platform, platformSlug: platform };
}

function action(platformSlug: string): ActionKindManifest {
  return { derivedFields: [], attachments: null, stylePlatform: null, platformSlug };
}

/** What the main process, the pages and the backend all need to know of each kind. */
const ACTION_CARD_MANIFEST = new Map<ActionKind, ActionKindManifest>([
  ['gmail_send', email('gmail', ['signature', 'attachments', 'replyAddressees'])],
  ['outlook_send', email('outlook', ['attachments', 'toOverride', 'replyAddressees'])],
  ['slack_send', messaging('slack')],
  ['twitter_send', textOnly('twitter')],
  ['whatsapp_send', messaging('whatsapp')],
  ['telegram_send', messaging('telegram')],
  ['instagram_send', messaging('instagram')],
  ['imessage_send', textOnly('imessage', ['sendAs'])],
  ['linkedin_send', messaging('linkedin')],
  ['linkedin_invite', textOnly('linkedin')],
  ['phone_call', action('phone')],
  ['google_calendar_create_event', action('google-calendar')],
]);

export function manifestForKind(kind: ActionKind): ActionKindManifest | undefined {
  return ACTION_CARD_MANIFEST.get(kind);
}

export function derivedFieldsForKind(kind: ActionKind): readonly string[] {
  return manifestForKind(kind)?.derivedFields ?? [];
}
