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

/** A request of which the user has not got rid, and which a restart must not take from them. */
export type AwaitedSignIn = Omit<SessionAuthRequest, 'sessionId' | 'workspaceId'> & { createdAt: number };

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
