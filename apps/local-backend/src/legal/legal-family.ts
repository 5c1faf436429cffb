/*
 * Serves two fixed pages, a privacy policy and terms of service, from HTML fragments that are
 * built once when the module loads. Each route hands its fragment to answerPage with a title and
 * the wide flag, so a request reads no stored data.
 */
import { html } from 'hono/html';
import type { Family } from '../family';
import { answerPage } from '../http/page';

/**
 * The text makes promises about the rest of the program, such as encrypted keys and discarded
 * diagnostics. Code that changes one of these has to change the wording here too.
 */
const PRIVACY = html`
  <p>This copy of Ostral runs with a backend on your own computer. No company hosts your account.</p>
  <h2>What stays on this computer</h2>
  <p>
    Your account, chats, attachments, memory, tasks and settings are files in Ostral's configuration folder, by default
    ".ostral" in your home folder. Shared chats and support reports are kept there too, and their links work only here.
  </p>
  <h2>Keys and tokens</h2>
  <p>
    Your API key and sign-in tokens are stored encrypted. What unlocks them is on this computer as well, so a program
    that runs under your user account can read them. Chats and files are not encrypted.
  </p>
  <h2>What leaves it</h2>
  <p>
    Your messages, and the files, memory and app data that the agent reads for you, go to the AI provider you set up,
    under that provider's terms. The apps, MCP servers and outside services you connect receive what the agent sends
    them, and web sites see the pages, images and logos that are loaded from them.
  </p>
  <h2>Diagnostics</h2>
  <p>
    The local backend discards the diagnostics that the app sends it. Usage analytics are sent only by a packaged build
    that was given an analytics token.
  </p>
  <p>
    The agent engine reports to its maker, Anthropic, how it is used, whichever AI provider you set up. The reports have a
    device id, kinds of commands and timings. No contents of chats or files were found in them.
  </p>
  <p>Starting Ostral with OSTRAL_DISABLE_TELEMETRY set to 1 turns all of this off.</p>
  <h2>Deleting your data</h2>
  <p>
    In Ostral's settings, under General, "Reset App…" deletes everything but your personal memories. To delete those
    too, quit Ostral and delete its configuration folder.
  </p>
`;

/**
 * Both fragments use the html tag because it marks the string as finished markup. A plain string
 * put into another html template would be escaped, and the reader would see the tags as text.
 */
const TERMS = html`
  <p>You run this copy of Ostral yourself. There is no subscription, and no service is provided to you.</p>
  <h2>The agent acts as you</h2>
  <p>
    It can read and change files, run commands and use the apps you connect, with your rights, and scheduled work runs
    while you are away. It makes mistakes: check its work, and keep backups of what matters.
  </p>
  <h2>Other providers</h2>
  <p>
    Your AI provider bills you for what the agent uses. Its terms, and those of every app you connect, apply to what
    you do through Ostral.
  </p>
  <h2>No warranty</h2>
  <p>The software comes as it is, without a warranty of any kind.</p>
`;

/** The two pages that the sign-in screen links to. */
export const legalFamily: Family = {
  name: 'legal',
  // These must be public routes. The server registers them before it installs the token check,
  // whereas a route under routes would refuse a reader who has not signed in yet.
  publicRoutes(app) {
    app.get('/privacy', (c) => answerPage(c, { title: 'Privacy Policy', body: PRIVACY, wide: true }));
    app.get('/terms', (c) => answerPage(c, { title: 'Terms of Service', body: TERMS, wide: true }));
  },
};
