export interface ClaudeOAuthConfig {
  clientId: string;
  authorizeUrl: string;
  /** Serves both the code exchange and the refresh. */
  tokenUrl: string;
  /** The provider's page that shows the code for the user to paste. */
  redirectUri: string;
  scopes: string;
}

export function isClaudeOAuthConfigured(): boolean {
  try {
    return Boolean(getClaudeOAuthConfig());
  } catch {
    return false;
  }
}

/** The provider issues the client id to a publisher, so neither it nor the hosts have defaults. */
export function getClaudeOAuthConfig(env: NodeJS.ProcessEnv = process.env): ClaudeOAuthConfig {
  const {
    OSTRAL_CLAUDE_OAUTH_CLIENT_ID: clientId,
    OSTRAL_CLAUDE_OAUTH_WEB_URL: webUrl,
    OSTRAL_CLAUDE_OAUTH_PLATFORM_URL: platformUrl,
    OSTRAL_CLAUDE_OAUTH_CONSOLE_URL: consoleUrl,
  } = env;
  if (!clientId || !webUrl || !platformUrl || !consoleUrl) {
    throw new Error(
      'Sign-in with a Claude subscription is not set up in this build. Use an API key instead.',
    );
  }
  return {
    clientId,
    authorizeUrl: new URL('/oauth/authorize', webUrl).href,
    tokenUrl: new URL('/v1/oauth/token', platformUrl).href,
    redirectUri: new URL('/oauth/code/callback', consoleUrl).href,
    scopes: 'org:create_api_key user:profile user:inference',
  };
}
