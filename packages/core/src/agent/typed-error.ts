export type ErrorCode =
  | 'invalid_api_key'
  | 'invalid_credentials'
  | 'subprocess_bootstrap_failed'
  | 'expired_oauth_token'
  | 'token_expired'
  | 'rate_limited'
  | 'claude_max_rate_limited'
  | 'claude_max_auth_interrupted'
  | 'service_error'
  | 'service_unavailable'
  | 'network_error'
  | 'mcp_auth_required'
  | 'mcp_unreachable'
  | 'billing_error'
  | 'model_no_tool_support'
  | 'invalid_model'
  | 'data_policy_error'
  | 'context_window_exceeded'
  | 'request_too_large'
  | 'invalid_request'
  | 'image_too_large'
  | 'provider_error'
  | 'unknown_error';

/** A button of an error card. It has at least one of `command` and `action`. */
export interface ErrorAction {
  key: string;
  label: string;
  /** A slash command that opens a screen. */
  command?: string;
  action?: 'retry' | 'settings' | 'reauth';
}

export interface ErrorDefinition {
  title: string;
  message: string;
  actions: ErrorAction[];
  retryDelayMs?: number;
}

/** A failure of an agent turn, in the words the user sees. */
export interface TypedError extends ErrorDefinition {
  code: ErrorCode;
  /** Diagnostic lines; left out rather than empty. */
  details?: string[];
  /** The raw failure text. */
  originalError?: string;
}
