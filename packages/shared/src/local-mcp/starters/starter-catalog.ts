/*
 * Builds one constant array of starter entries for MCP servers, some reached at a hosted address
 * and others started as a local command. Each entry goes through a builder according to how the
 * server is reached: OAuth sign-in, bearer token or stdio process. The array is evaluated once,
 * when the module loads, so the platform test that admits the Apple entry is settled then. Entries
 * wrapped in whereSet take their address or package name from the named variable, and are spread
 * in because they yield a list and not a single entry. Values that differ per user or workspace
 * stay in the entries as unexpanded `${NAME}` text.
 */
import { displayNameForSlug } from '@ostral/core/integrations/integration-names';
import {
  BROWSER_SIGN_IN,
  hostedBearerStarter,
  hostedOAuthStarter,
  type LocalMcpStarter,
  stdioStarter,
  whereSet,
} from './starter-builders';

/**
 * Shared wording for the entries that run npx, so that the same requirement reads alike
 * everywhere. It is plain text within setupRequirements: nothing in this module looks for Node.js.
 * The Playwright entry carries it although its command is a placeholder, because npx appears
 * further on in its arguments, after the `--`. The Grafana entry runs uvx and so states a
 * requirement of its own. An entry whose command changes to or from npx needs this line added or
 * removed by hand.
 */
const NEEDS_NPX = 'Node.js and npx on PATH';

/**
 * Returns the literal text `${NAME}` and reads no environment variable. The backslash keeps the
 * first dollar sign and brace out of the template, and only the inner `${name}` is substituted:
 * placeholder('APP_ID') gives the eight letters and signs of APP_ID's name wrapped as `${APP_ID}`.
 * The catalog therefore holds names and never the secrets themselves, and whoever launches an
 * entry has to expand the text first. Without the backslash the template would try to evaluate an
 * expression instead of printing one.
 */
const placeholder = (name: string) => `\${${name}}`;
/** Variables that the user still has to fill. */
const placeholders = (...names: string[]) =>
  Object.fromEntries(names.map((name) => [name, placeholder(name)]));

/**
 * Held in a constant because the Playwright entry passes it twice: as --profile-path before the
 * `--`, and as --user-data-dir among the arguments of the npx command after it. Both places must
 * name the same directory, or the wrapping command would be told of one profile while the browser
 * opened another. The value is still the unexpanded text `${OSTRAL_PLAYWRIGHT_PROFILE_DIR}`, so
 * both occurrences have to be expanded to the same path.
 */
const PLAYWRIGHT_PROFILE = placeholder('OSTRAL_PLAYWRIGHT_PROFILE_DIR');
/** Keeps npx from taking up the project that a session happens to work in. */
const IN_WORKSPACE = ['--prefix', placeholder('OSTRAL_MCP_WORKSPACE_ROOT'), '-y'];

/** The only source from which the settings add a local command. */
export const LOCAL_MCP_STARTERS: readonly LocalMcpStarter[] = [
  hostedOAuthStarter({
    id: 'linear',
    displayName: displayNameForSlug('linear'),
    description: 'Work with Linear issues, projects, and team planning from a hosted MCP endpoint.',
    url: 'https://mcp.linear.app/sse',
    transport: 'sse',
  }),
  stdioStarter({
    id: 'github',
    displayName: displayNameForSlug('github'),
    description: 'Use the GitHub MCP server for repository, issue, and pull request work.',
    command: 'npx',
    args: ['-y', '@modelcontextprotocol/server-github'],
    env: placeholders('GITHUB_PERSONAL_ACCESS_TOKEN'),
    setupRequirements: [NEEDS_NPX, 'GITHUB_PERSONAL_ACCESS_TOKEN available for the server'],
  }),
  stdioStarter({
    id: 'playwright',
    displayName: 'Playwright',
    description: 'Let agents inspect and test browser flows through the Playwright MCP server.',
    command: placeholder('OSTRAL_PLAYWRIGHT_PROXY_COMMAND'),
    args: [
      placeholder('OSTRAL_PLAYWRIGHT_PROXY_PATH'),
      '--workspace-id',
      placeholder('OSTRAL_MCP_WORKSPACE_ID'),
      '--profile-path',
      PLAYWRIGHT_PROFILE,
      '--lock-root',
      placeholder('OSTRAL_PLAYWRIGHT_LOCK_ROOT'),
      '--',
      'npx',
      ...IN_WORKSPACE,
      '@playwright/mcp',
      '--browser',
      'chrome',
      '--user-data-dir',
      PLAYWRIGHT_PROFILE,
    ],
    setupRequirements: [NEEDS_NPX, 'Google Chrome installed'],
  }),
  hostedOAuthStarter({
    id: 'figma',
    displayName: 'Figma',
    description: "Use Figma's hosted MCP server for design context from files and Dev Mode.",
    url: 'https://mcp.figma.com/mcp',
  }),
  hostedOAuthStarter({
    id: 'canva',
    displayName: 'Canva',
    description: "Work with Canva designs and brand assets through Canva's hosted MCP endpoint.",
    url: 'https://mcp.canva.com/mcp',
  }),
  ...whereSet('OSTRAL_STARTER_RAMP_URL', (url) =>
    hostedOAuthStarter({
      id: 'ramp',
      displayName: 'Ramp',
      description: "Work with Ramp spend, vendor, and finance workflows through Ramp's hosted MCP endpoint.",
      url,
    }),
  ),
  hostedOAuthStarter({
    id: 'apollo',
    displayName: 'Apollo',
    description: 'Use Apollo account and prospecting context through Apollo MCP.',
    url: 'https://mcp.apollo.io/mcp',
  }),
  hostedOAuthStarter({
    id: 'clickup',
    displayName: displayNameForSlug('clickup'),
    description: 'Work with ClickUp tasks, docs, lists, and workspace planning through ClickUp MCP.',
    url: 'https://mcp.clickup.com/mcp',
  }),
  hostedOAuthStarter({
    id: 'amplitude',
    displayName: displayNameForSlug('amplitude'),
    description: 'Query Amplitude analytics, cohorts, and product usage context through Amplitude MCP.',
    url: 'https://mcp.amplitude.com/mcp',
  }),
  hostedOAuthStarter({
    id: 'docusign',
    displayName: 'Docusign',
    description: 'Work with Docusign envelopes, agreements, and signature workflows through Docusign MCP.',
    url: 'https://mcp.docusign.com/mcp',
  }),
  hostedOAuthStarter({
    id: 'hex',
    displayName: 'Hex',
    description: 'Use Hex project, notebook, and analytics context from the hosted Hex MCP endpoint.',
    url: 'https://app.hex.tech/mcp',
  }),
  hostedOAuthStarter({
    id: 'zapier',
    displayName: 'Zapier',
    description:
      'Run your enabled Zapier actions and searches, including those of Airtable when it is configured in Zapier.',
    url: 'https://mcp.zapier.com/api/v1/connect',
  }),
  hostedOAuthStarter({
    id: 'superhuman-mail',
    displayName: 'Superhuman Mail',
    description: 'Search, draft, and send through Superhuman Mail from its hosted MCP endpoint.',
    url: 'https://mcp.mail.superhuman.com/mcp',
    setupRequirements: ['Superhuman Business or Enterprise plan', BROWSER_SIGN_IN],
  }),
  ...whereSet('OSTRAL_STARTER_PLAUD_URL', (url) =>
    hostedOAuthStarter({
      id: 'plaud',
      displayName: 'Plaud',
      description:
        'Search Plaud recordings and read transcripts, notes, and meeting summaries through Plaud MCP.',
      url,
    }),
  ),
  ...whereSet('OSTRAL_STARTER_MIXMAX_URL', (url) =>
    hostedOAuthStarter({
      id: 'mixmax',
      displayName: 'Mixmax',
      description: 'Work with Mixmax email and sales engagement workflows through Mixmax MCP.',
      url,
    }),
  ),
  hostedOAuthStarter({
    id: 'krisp',
    displayName: 'Krisp',
    description: 'Bring Krisp meeting notes and voice productivity context into Ostral through Krisp MCP.',
    url: 'https://mcp.krisp.ai/mcp',
  }),
  hostedBearerStarter({
    id: 'highlevel',
    displayName: 'HighLevel',
    description: 'Use HighLevel and LeadConnector workflows from the HighLevel MCP endpoint.',
    url: 'https://services.leadconnectorhq.com/mcp',
    tokenPlaceholder: placeholder('HIGHLEVEL_ACCESS_TOKEN'),
    setupRequirements: ['HighLevel account access', 'HIGHLEVEL_ACCESS_TOKEN available for the MCP server'],
  }),
  stdioStarter({
    id: 'grafana',
    displayName: 'Grafana',
    description:
      'Query Grafana dashboards, alerts, metrics, logs, and incidents with the official Grafana MCP server.',
    command: 'uvx',
    args: ['mcp-grafana'],
    env: placeholders('GRAFANA_URL', 'GRAFANA_SERVICE_ACCOUNT_TOKEN'),
    setupRequirements: [
      'uvx on PATH',
      'Grafana 9.0 or later',
      'GRAFANA_URL and GRAFANA_SERVICE_ACCOUNT_TOKEN available for the server',
    ],
  }),
  ...whereSet('OSTRAL_STARTER_GONG_URL', (url) =>
    hostedOAuthStarter({
      id: 'gong',
      displayName: 'Gong',
      description: 'Access Gong calls, transcripts, and sales intelligence through Gong MCP.',
      url,
      setupRequirements: ['Gong admin-created MCP integration', 'Gong account access', BROWSER_SIGN_IN],
    }),
  ),
  hostedOAuthStarter({
    id: 'circleback',
    displayName: 'Circleback',
    description: 'Search Circleback meetings, transcripts, calendar events, emails, people, and companies.',
    url: 'https://app.circleback.ai/api/mcp',
  }),
  ...whereSet('OSTRAL_STARTER_CLAAP_URL', (url) =>
    hostedOAuthStarter({
      id: 'claap',
      displayName: 'Claap',
      description: 'Search Claap recordings, transcripts, contacts, companies, and deals through Claap MCP.',
      url,
    }),
  ),
  stdioStarter({
    id: 'sharepoint',
    defaultKey: 'workiq-sharepoint',
    displayName: 'SharePoint',
    description:
      'Use Microsoft Work IQ to work with SharePoint sites, lists, document libraries, files, and folders.',
    command: 'npx',
    args: ['-y', '@microsoft/workiq', 'mcp'],
    setupRequirements: [
      NEEDS_NPX,
      'Microsoft 365 account access',
      'Tenant admin consent for Work IQ when required',
    ],
  }),
  hostedOAuthStarter({
    id: 'vercel',
    displayName: 'Vercel',
    description: 'Manage Vercel projects, deployments, logs, and documentation through Vercel MCP.',
    url: 'https://mcp.vercel.com',
  }),
  hostedOAuthStarter({
    id: 'stripe',
    displayName: displayNameForSlug('stripe'),
    description:
      'Work with Stripe accounts, payments, customers, subscriptions, and Stripe docs through Stripe MCP.',
    url: 'https://mcp.stripe.com',
  }),
  hostedOAuthStarter({
    id: 'mercury',
    displayName: 'Mercury',
    description: 'Use Mercury banking and finance workflows through Mercury MCP.',
    url: 'https://mcp.mercury.com',
  }),
  ...whereSet('OSTRAL_STARTER_META_ADS_URL', (url) =>
    hostedOAuthStarter({
      id: 'meta-ads',
      displayName: 'Meta Ads Manager',
      description:
        'Work with Meta Ads Manager campaign and account context through the Meta Ads MCP endpoint.',
      url,
    }),
  ),
  hostedOAuthStarter({
    id: 'datadog',
    displayName: 'Datadog',
    description: 'Query Datadog observability data, incidents, dashboards, and logs through Datadog MCP.',
    url: 'https://mcp.datadoghq.com/api/unstable/mcp-server/mcp',
  }),
  hostedOAuthStarter({
    id: 'close',
    displayName: 'Close',
    description: 'Work with Close CRM leads, contacts, opportunities, and sales activity through Close MCP.',
    url: 'https://mcp.close.com/mcp',
  }),
  hostedOAuthStarter({
    id: 'cal-com',
    defaultKey: 'calcom',
    displayName: 'Cal.com',
    description: 'Manage Cal.com bookings, event types, schedules, and availability through Cal.com MCP.',
    url: 'https://mcp.cal.com/mcp',
  }),
  stdioStarter({
    id: 'lark',
    defaultKey: 'lark-mcp',
    displayName: 'Lark',
    description: 'Use Lark or Feishu OpenAPI tools through the official Lark MCP server.',
    command: 'npx',
    args: ['-y', '@larksuiteoapi/lark-mcp', 'mcp'],
    env: placeholders('APP_ID', 'APP_SECRET'),
    setupRequirements: [NEEDS_NPX, 'Lark or Feishu app ID and app secret available for the server'],
  }),
  ...whereSet('OSTRAL_STARTER_DAY_AI_URL', (url) =>
    hostedOAuthStarter({
      id: 'day-ai',
      displayName: 'Day.ai',
      description: 'Bring Day.ai relationship and customer context into Ostral through Day.ai MCP.',
      url,
    }),
  ),
  hostedOAuthStarter({
    id: 'fathom',
    displayName: 'Fathom',
    description: 'Search Fathom meetings, transcripts, and summaries through the Fathom MCP endpoint.',
    url: 'https://api.fathom.ai/mcp',
  }),
  hostedOAuthStarter({
    id: 'power-bi',
    defaultKey: 'powerbi',
    displayName: 'Power BI',
    description: 'Query Power BI semantic models through Microsoft Fabric Power BI MCP.',
    url: 'https://api.fabric.microsoft.com/v1/mcp/powerbi',
    setupRequirements: [
      'Power BI account access',
      'Power BI tenant setting enabled for the remote MCP endpoint',
      BROWSER_SIGN_IN,
    ],
  }),
  hostedBearerStarter({
    id: 'plaid',
    displayName: 'Plaid',
    description: 'Debug Plaid Items and inspect dashboard analytics through Plaid Dashboard MCP.',
    url: 'https://api.dashboard.plaid.com/mcp',
    tokenPlaceholder: placeholder('PLAID_DASHBOARD_ACCESS_TOKEN'),
    setupRequirements: [
      'Plaid production access',
      'PLAID_DASHBOARD_ACCESS_TOKEN created with the mcp:dashboard scope',
    ],
  }),
  stdioStarter({
    id: 'reddit',
    displayName: 'Reddit',
    description:
      'Browse subreddits, search posts, and read Reddit discussion context through Reddit MCP Buddy.',
    command: 'npx',
    args: [...IN_WORKSPACE, 'reddit-mcp-buddy'],
    setupRequirements: [NEEDS_NPX, 'Optional Reddit app credentials for higher rate limits'],
  }),
  stdioStarter({
    id: 'resend',
    displayName: 'Resend',
    description:
      'Send email and manage Resend contacts, broadcasts, domains, and inbound mail through Resend MCP.',
    command: 'npx',
    args: [...IN_WORKSPACE, 'resend-mcp'],
    env: placeholders('RESEND_API_KEY'),
    setupRequirements: [
      NEEDS_NPX,
      'Resend account access',
      'RESEND_API_KEY available for the server',
      'Verified Resend domain for production sending',
    ],
  }),
  stdioStarter({
    id: 'microsoft-planner',
    defaultKey: 'ms365-tasks',
    displayName: 'Microsoft Planner',
    description: 'Work with Microsoft Planner and To Do tasks through the Microsoft 365 Graph MCP server.',
    command: 'npx',
    args: [...IN_WORKSPACE, '@softeria/ms-365-mcp-server', '--preset', 'tasks'],
    setupRequirements: [
      NEEDS_NPX,
      'Microsoft 365 account access',
      'Browser sign-in when the server asks for Microsoft auth',
    ],
  }),
  ...(process.platform === 'darwin'
    ? [
        stdioStarter({
          id: 'apple-events',
          displayName: 'Apple Calendar & Reminders',
          description:
            'Manage local Apple Calendar events and Reminders on macOS through the Apple Events MCP server.',
          command: 'npx',
          args: [...IN_WORKSPACE, 'mcp-server-apple-events'],
          setupRequirements: [
            NEEDS_NPX,
            'macOS with Calendar and Reminders data available locally',
            'Xcode Command Line Tools for the Swift EventKit bridge',
            'Full Calendar and Reminders access granted in System Settings',
          ],
        }),
      ]
    : []),
  ...whereSet('OSTRAL_STARTER_MEMORY_BUILD_PACKAGE', (packageName) =>
    stdioStarter({
      id: 'memory-build',
      defaultKey: 'memory-engine',
      displayName: 'Memory.build',
      description: 'Store and search persistent agent memories through Timescale Memory Engine.',
      command: 'npx',
      args: [...IN_WORKSPACE, packageName, 'mcp'],
      env: placeholders('ME_API_KEY'),
      setupRequirements: [
        NEEDS_NPX,
        'Memory.build account or a self-hosted Memory Engine',
        'ME_API_KEY available for the server',
      ],
    }),
  ),
  hostedOAuthStarter({
    id: 'todoist',
    displayName: 'Todoist',
    description: 'Manage Todoist tasks, projects, and productivity workflows through Todoist MCP.',
    url: 'https://ai.todoist.net/mcp',
  }),
];
