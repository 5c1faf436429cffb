/**
 * Carries the facts of a failed check as typed errors, so that whoever classifies the failure can
 * go by class and fields instead of by the wording of a message.
 */
export interface SignInRequest {
  url: string;
  message?: string;
  source: 'mcp_elicitation' | 'oauth_provider';
}

export class LocalMcpCheckAuthElicitationError extends Error {
  override readonly name = 'LocalMcpCheckAuthElicitationError';
  constructor(
    readonly request: SignInRequest,
    cause?: unknown,
  ) {
    // An Error given as the cause lends its text. Without one, as when the tools were listed all
    // the same, the fixed sentence stands.
    super(cause instanceof Error ? cause.message : 'MCP server requested browser sign-in.', { cause });
  }
}

export class LocalMcpCheckTimeoutError extends Error {
  override readonly name = 'LocalMcpCheckTimeoutError';
  constructor(readonly timeoutMs: number) {
    super(`MCP check timed out after ${timeoutMs}ms`);
  }
}

export class LocalMcpResponseTooLargeError extends Error {
  override readonly name = 'LocalMcpResponseTooLargeError';
  constructor(readonly limitBytes: number) {
    super(`MCP response exceeded ${limitBytes} bytes`);
  }
}

export class LocalMcpMissingCommandError extends Error {
  override readonly name = 'LocalMcpMissingCommandError';
  constructor(
    readonly command: string,
    readonly searched: string,
  ) {
    super(`Command "${command}" was not found.`);
  }
}
