/** The built-in browser server of every session. */
export const CHROME_BROWSER_SERVER_KEY = 'chrome-browser';

/** Of the application's own servers. An agent would lose the tools of one that shares its key with a user's server. */
export const PRODUCT_SERVER_KEYS: readonly string[] = [
  CHROME_BROWSER_SERVER_KEY,
  'tarnovels-docs',
  'preferences',
  'session',
  'connectors',
  'automations',
  'tasks',
  'mobile_log',
  'mobile_log_read',
  'files',
  'action_cards',
];

/** The helper script that holds the lease of a Playwright server's browser profile. */
export const PLAYWRIGHT_PROFILE_PROXY = 'playwright-mcp-profile-proxy.js';

export function validateMcpServerKey(key: string): { ok: true } | { ok: false; error: string } {
  const trimmed = key.trim();
  if (!trimmed) return { ok: false, error: 'Server key is required' };
  return /^[A-Za-z0-9._-]+$/.test(trimmed)
    ? { ok: true }
    : { ok: false, error: 'Server key can only contain letters, numbers, dots, underscores, and hyphens' };
}

function normalizeMcpServerKeyPart(label: string): string {
  return label
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9._-]+/g, '-')
    .replace(/-{2,}/g, '-')
    .replace(/^-|-$/g, '');
}

export function generateMcpServerKey(label: string, existingKeys: Iterable<string>): string {
  const taken = new Set([...PRODUCT_SERVER_KEYS, ...existingKeys]);
  const base = normalizeMcpServerKeyPart(label) || 'mcp-server';
  let key = base;
  for (let suffix = 1; taken.has(key); suffix++) key = `${base}-${suffix}`;
  return key;
}
