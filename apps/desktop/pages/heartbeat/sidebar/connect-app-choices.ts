import gmailLogo from '../../../../../resources/integration-logos/gmail.svg';
import calendarLogo from '../../../../../resources/integration-logos/google-calendar.svg';
import slackLogo from '../../../../../resources/integration-logos/slack.svg';

/** Each must be an app whose connection turns the heartbeat on. */
export const HEARTBEAT_CONNECT_APP_CHOICES = [
  { id: 'gmail', iconSrc: gmailLogo, label: 'Gmail', detail: 'Draft the replies you owe' },
  { id: 'google-calendar', iconSrc: calendarLogo, label: 'Google Calendar', detail: 'Prepare for meetings' },
  { id: 'slack', iconSrc: slackLogo, label: 'Slack', detail: 'Catch important threads' },
];
