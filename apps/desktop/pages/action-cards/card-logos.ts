import type { CardPlatform } from '@ostral/action-cards-core/manifest';
import gmail from '../../../../resources/integration-logos/gmail.svg';
import googleCalendar from '../../../../resources/integration-logos/google-calendar.svg';
import imessage from '../../../../resources/integration-logos/imessage.svg';
import instagram from '../../../../resources/integration-logos/instagram.svg';
import linkedin from '../../../../resources/integration-logos/linkedin.svg';
import outlook from '../../../../resources/integration-logos/outlook.svg';
import slack from '../../../../resources/integration-logos/slack.svg';
import telegram from '../../../../resources/integration-logos/telegram.svg';
import twitter from '../../../../resources/integration-logos/twitter.svg';
import whatsapp from '../../../../resources/integration-logos/whatsapp.svg';

/** Bundled with the page, since a card keeps its logo when the catalog no longer lists its app. */
export const CARD_LOGOS: Record<CardPlatform, string | undefined> = {
  gmail,
  'google-calendar': googleCalendar,
  imessage,
  instagram,
  linkedin,
  outlook,
  phone: undefined,
  slack,
  telegram,
  twitter,
  whatsapp,
};
