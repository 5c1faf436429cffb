/*
 * Maps each error code to the title, message and follow-up actions shown for it, and builds the
 * error objects from that table. Small helpers write the rows: one for errors that offer no retry,
 * one for those that do and that also carry a delay. `createTypedError` is the way from a code to
 * an error: it lays the caller's overrides over the row and copies the lists, because the rows and
 * their actions are shared by the whole process.
 */
import type { ErrorAction, ErrorCode, ErrorDefinition, TypedError } from './typed-error';

/**
 * Retry and re-authenticate share the key "r", so one error should not offer both; no row of the
 * table does.
 */
export const RETRY_ACTION: ErrorAction = { key: 'r', label: 'Retry', action: 'retry' };
export const REAUTHENTICATE_ACTION: ErrorAction = { key: 'r', label: 'Re-authenticate', action: 'reauth' };
/**
 * Carries a command but no `action`, unlike the settings action, which has both.
 */
const WORKSPACE_ACTION: ErrorAction = { key: 'w', label: 'Open workspace menu', command: '/workspace' };

export function settingsAction(label: string): ErrorAction {
  return { key: 's', label, command: '/settings', action: 'settings' };
}

/**
 * Leaves `retryDelayMs` out altogether. With no actions given the list is empty, as for
 * `request_too_large`, so a reader of `actions` must cope with that.
 */
function terminal(title: string, message: string, ...actions: ErrorAction[]): ErrorDefinition {
  return { title, message, actions };
}

/**
 * Retry comes first and further actions follow it: `claude_max_auth_interrupted` gets Retry, then
 * Settings, with a delay of 1000 ms.
 */
function retryable(
  title: string,
  message: string,
  retryDelayMs: number,
  ...more: ErrorAction[]
): ErrorDefinition {
  return { title, message, actions: [RETRY_ACTION, ...more], retryDelayMs };
}

/**
 * The record type demands a row for each `ErrorCode`, so a new code does not compile until it has
 * one. `Readonly` guards the rows against replacement, not the objects inside them.
 * `unknown_error` is written out because it offers Retry without a delay, which neither helper
 * produces.
 */
export const ERROR_DEFINITIONS: Readonly<Record<ErrorCode, ErrorDefinition>> = {
  invalid_api_key: terminal(
    'Invalid API Key',
    'Your Anthropic API key was rejected. It may be invalid or expired.',
    settingsAction('Update API key'),
  ),
  invalid_credentials: terminal(
    'Invalid Credentials',
    'Your API key or OAuth token is missing or invalid.',
    settingsAction('Update credentials'),
  ),
  subprocess_bootstrap_failed: terminal(
    'Ostral Runtime Error',
    'Ostral failed to start its bundled AI runtime. This is an app build or packaging problem, not your API key.',
  ),
  expired_oauth_token: terminal(
    'Session Expired',
    'Your Claude Max session has expired.',
    REAUTHENTICATE_ACTION,
    settingsAction('Switch API setup'),
  ),
  token_expired: terminal(
    'Workspace Session Expired',
    'Your workspace authentication has expired. Please re-authenticate the workspace.',
    WORKSPACE_ACTION,
  ),
  rate_limited: retryable('Rate Limited', 'Too many requests. Please wait a moment.', 5000),
  claude_max_rate_limited: retryable(
    'Claude Max limit reached',
    'Your Claude Max account is temporarily rate limited by Anthropic. Ostral can try again once your Claude Max usage limit resets.',
    5000,
  ),
  claude_max_auth_interrupted: retryable(
    'Claude Max interrupted',
    'Claude Max had a brief authentication interruption. Retry your message.',
    1000,
    settingsAction('Settings'),
  ),
  service_error: retryable('Service Error', 'The AI service is temporarily unavailable.', 2000),
  service_unavailable: retryable(
    'Service Unavailable',
    'The AI service is experiencing issues. All credentials appear valid. Try again in a moment.',
    2000,
  ),
  network_error: retryable(
    'Connection Error',
    'Could not connect to the server. Check your internet connection.',
    1000,
  ),
  mcp_auth_required: terminal(
    'Workspace Authentication Required',
    'Your workspace connection needs to be re-authenticated.',
    WORKSPACE_ACTION,
  ),
  mcp_unreachable: retryable(
    'MCP Server Unreachable',
    'Cannot connect to the Ostral MCP server. Check your network connection.',
    2000,
  ),
  billing_error: terminal(
    'Payment Required',
    'Your account with the AI provider has a billing issue, such as no credit left. Settle it there, then try again.',
  ),
  model_no_tool_support: terminal(
    'Model Does Not Support Tools',
    'The selected model does not support tool/function calling, which is required for Ostral. Please choose a model with tool support (e.g., Claude, GPT-4, Gemini).',
    settingsAction('Change model'),
  ),
  invalid_model: terminal(
    'Invalid Model',
    'The selected model was not found. Please check your model configuration in settings.',
    settingsAction('Change model'),
  ),
  data_policy_error: terminal(
    'Data Policy Restriction',
    'OpenRouter blocked this request due to your data policy settings. Configure your privacy settings at https://openrouter.ai/settings/privacy to allow this model.',
    settingsAction('Open Settings'),
  ),
  context_window_exceeded: terminal(
    'Prompt Too Long',
    'This request exceeded the selected model context window.',
    settingsAction('Change model or context settings'),
  ),
  request_too_large: terminal('Request Too Large', 'This request was too large for Claude to accept.'),
  invalid_request: terminal('Invalid Request', 'The provider rejected this request.'),
  image_too_large: terminal(
    'Image Too Large',
    'The image exceeds API limits (max 8000px or 5MB). Please resize or use a smaller image.',
  ),
  provider_error: retryable(
    'AI Provider Error',
    'The AI provider is experiencing issues. This is not a problem with your setup.',
    5000,
  ),
  unknown_error: {
    title: 'Error',
    message: 'An unexpected error occurred.',
    actions: [RETRY_ACTION],
  },
};

/** A fresh error from its row of the table; the receiver may change it freely. */
export function createTypedError(
  code: ErrorCode,
  overrides: Partial<Omit<TypedError, 'code'>> = {},
): TypedError {
  // Overrides replace whole fields: `rate_limited` with `retryDelayMs: 9000` keeps its title,
  // message and Retry, while an `actions` override drops the row's own list instead of adding to
  // it. Leave a field out to keep the default, as an explicit undefined would win over the row,
  // and `actions` has to be a list here.
  const { details, actions, ...fields }: Omit<TypedError, 'code'> = {
    ...ERROR_DEFINITIONS[code],
    ...overrides,
  };
  // Each action is copied as well as the list, since `RETRY_ACTION` is one object used by many
  // rows: a label changed on an uncopied one would show up in later errors. Empty details are
  // dropped, so `details`, when present, has at least one entry.
  return {
    code,
    ...fields,
    actions: actions.map((action) => ({ ...action })),
    ...(details?.length ? { details: [...details] } : {}),
  };
}
