/** The agent's request that the user connect an app. */
export interface SessionAuthRequest {
  requestId: string;
  anchorToolUseId?: string;
  sessionId: string;
  sourceSlug: string;
  sourceName: string;
  displayName: string;
  displayIcon?: string;
  workspaceId: string;
}

/** How a sign-in card ends. */
export interface AuthRequestResult {
  requestId: string;
  sourceSlug?: string;
  success: boolean;
  cancelled?: boolean;
  error?: string;
  email?: string;
  workspace?: string;
}
