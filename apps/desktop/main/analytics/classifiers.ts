/*
 * Reduces tool names, errors and message lengths to a small set of labels for analytics. The
 * functions are independent and keep no state. Intent and error category both take the first rule
 * that matches, so the order of the rules is part of the result.
 */
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';

// These describe a turn without revealing anything that was said in it.

const FILE_TOOLS = new Set(['Read', 'Write', 'Edit', 'Glob', 'Grep', 'NotebookEdit', 'Bash']);

const NATIVE_TOOLS = new Set([
  ...FILE_TOOLS,
  'MultiEdit',
  'Task',
  'TaskCreate',
  'TaskGet',
  'TaskList',
  'TaskOutput',
  'TaskStop',
  'TaskUpdate',
  'KillShell',
  'WebSearch',
  'WebFetch',
  'Skill',
  'SlashCommand',
  'SubmitPlan',
  'TodoWrite',
]);

/**
 * Specific rules come before general ones: mcp__gmail__send is also a qualified tool name, but the
 * email rule sees it first. One matching tool is enough, except for file_operation.
 */
export function classifyIntent(toolNames: readonly string[]): string {
  if (toolNames.some((name) => name.includes('create_action_card'))) return 'messaging';
  if (toolNames.includes('SubmitPlan')) return 'planning';
  if (toolNames.some((name) => name.includes('gmail') || name.includes('email'))) return 'email';
  if (toolNames.some((name) => parseQualifiedToolName(name) || name.startsWith('api_')))
    return 'app_interaction';
  // The length check is needed because every is true for an empty list, which would turn a turn
  // without tools into a file operation.
  if (toolNames.length > 0 && toolNames.every((name) => FILE_TOOLS.has(name))) return 'file_operation';
  if (toolNames.includes('WebSearch') || toolNames.includes('WebFetch')) return 'research';
  return 'question_answer';
}

/**
 * Names must match in full, phrases anywhere in the message. Write both in lower case, since the
 * error is lower-cased before the comparison.
 */
const ERROR_CATEGORIES: { category: string; names?: string[]; phrases?: string[] }[] = [
  {
    category: 'auth',
    names: [
      'invalid_api_key',
      'invalid_credentials',
      'expired_oauth_token',
      'token_expired',
      'mcp_auth_required',
    ],
    phrases: ['invalid_api_key', 'expired_oauth_token'],
  },
  { category: 'rate_limit', names: ['rate_limited'], phrases: ['rate_limit', 'overloaded'] },
  { category: 'billing', names: ['billing_error'] },
  { category: 'network', names: ['network_error'] },
  { category: 'stale_session', phrases: ['no conversation found'] },
  {
    category: 'api',
    names: ['service_error', 'service_unavailable', 'provider_error'],
    phrases: ['api error'],
  },
];

/** For an agent failure, `name` is its error code. */
export function classifyErrorCategory(error: { name: string; message: string }): string {
  const name = error.name.toLowerCase();
  const message = error.message.toLowerCase();
  const match = ERROR_CATEGORIES.find(
    ({ names, phrases }) => names?.includes(name) || phrases?.some((phrase) => message.includes(phrase)),
  );
  return match?.category ?? 'unknown';
}

/**
 * Gives a fixed label for MCP and unknown tools, so their own names do not end up in the result.
 */
export function classifyToolKind(toolName: string): string {
  if (parseQualifiedToolName(toolName)) return 'mcp';
  return NATIVE_TOOLS.has(toolName) ? toolName.toLowerCase() : 'other';
}

export function messageLengthBucket(length: number): string {
  let lowest = 0;
  for (const highest of [10, 50, 200, 500, 1000]) {
    if (length <= highest) return `${lowest}-${highest}`;
    // Upper bounds are inclusive, so the next bucket starts one higher: 50 falls in 11-50 and 51
    // in 51-200.
    lowest = highest + 1;
  }
  return `${lowest}+`;
}
