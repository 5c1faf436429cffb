const APP_DOMAINS = [
  ['slack', 'slack.com'],
  ['linear', 'linear.app'],
  ['gmail', 'mail.google.com'],
  ['github', 'github.com'],
  ['calendar', 'calendar.google.com'],
  ['notion', 'notion.so'],
  ['notion', 'notion.site'],
  ['asana', 'asana.com'],
] as const;

/** The app that a link leads to. Whole labels are compared, so "notslack.com" is not Slack. */
export function classifyLinkApp(url: string): (typeof APP_DOMAINS)[number][0] | 'other' {
  const host = `.${URL.parse(url)?.hostname ?? ''}`;
  return APP_DOMAINS.find(([, domain]) => host.endsWith(`.${domain}`))?.[0] ?? 'other';
}
