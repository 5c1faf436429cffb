export const MODEL_ROUTING_MODES = ['balanced', 'aggressive'] as const;
export type ModelRoutingMode = (typeof MODEL_ROUTING_MODES)[number];

/** The limits of Auto's turn-by-turn routing. */
export const MORPH_ROUTING_POLICY = {
  /** What the app sends to the routing service, and how long it waits. */
  desktop: {
    requestTimeoutMs: 1800,
    maxRouterInputChars: 10_000,
    maxCurrentUserChars: 3000,
    maxSessionSummaryChars: 1600,
    maxProgressChars: 500,
    maxRuntimeStatusChars: 500,
    maxRecentEntryChars: 700,
    recentEntryLimit: 8,
    recentSignalEntryScanLimit: 24,
    maxAssistantToolNames: 6,
    maxRecentToolNames: 12,
    maxToolResultSnippets: 2,
    maxToolResultSnippetChars: 220,
  },
  /** The routing service's own limits. */
  backend: {
    maxInputChars: 12_000,
    rawRouterTimeoutMs: 1500,
  },
  /** What keeps a turn on its base model without asking. */
  safety: {
    /** Share of the compaction window that a routed Sonnet turn would get. */
    sonnetComfortRatio: 0.9,
    /** Share of the context maximum that the engine reports. */
    contextPressureRatio: 0.85,
    browserWaitPromptType: 'browser_wait_for_user',
    authPromptTypes: ['permission_request', 'ask_user_question'],
    browserToolNameHints: ['browser', 'chrome', 'playwright', 'computer'],
    authContextHints: [
      'login',
      'log in',
      'sign in',
      'oauth',
      'auth',
      '2fa',
      'two-factor',
      'captcha',
      'verification',
      'permission',
    ],
    financialContextHints: [
      'ibkr',
      'interactive brokers',
      'brokerage',
      'broker',
      'stock',
      'trading',
      'trade',
      'portfolio',
      'bank',
      'payment',
      'stripe',
      'account balance',
      'securities',
      'margin',
      'wire transfer',
    ],
  },
} as const;
