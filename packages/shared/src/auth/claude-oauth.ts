/*
 * Signs a user in through OAuth with PKCE, in two calls with a manual step between them. The first
 * makes a verifier and a state, keeps them in module memory and opens the consent page. The second
 * sends them with the pasted code to the token endpoint and returns the tokens, which the caller
 * has to store. A pending sign-in lasts ten minutes and is lost when the process ends.
 */
import { randomBytes } from 'node:crypto';
import type { LlmOAuthCredentials } from '../credentials/types';
import { openUrl } from '../process/open-url';
import { getClaudeOAuthConfig } from './claude-oauth-config';
import { requestClaudeTokens } from './claude-token-endpoint';
import { generatePKCE } from './pkce';

const STATE_EXPIRY_MS = 10 * 60_000;
const DEFAULT_SCOPES = ['user:inference', 'user:profile'];

interface PendingLlmOAuthState {
  state: string;
  codeVerifier: string;
  expiresAt: number;
}

export interface LlmOAuthTokens extends LlmOAuthCredentials {
  scopes: string[];
}

type StatusListener = (status: string) => void;

/** One sign-in at a time: a second start invalidates the code of the first. */
let currentOAuthState: PendingLlmOAuthState | null = null;

export function hasValidOAuthState(): boolean {
  return currentOAuthState !== null && Date.now() < currentOAuthState.expiresAt;
}

export function clearOAuthState(): void {
  currentOAuthState = null;
}

/** Opens the provider's consent page, which ends by showing a code to paste. Returns the page's URL. */
export async function startClaudeOAuth(onStatus?: StatusListener): Promise<string> {
  const config = getClaudeOAuthConfig();
  onStatus?.('Generating authentication URL...');
  // Only the challenge goes into the URL. The verifier stays here until the exchange, where it
  // proves that the same client made both requests.
  const { verifier, challenge } = generatePKCE();
  const state = randomBytes(32).toString('hex');
  currentOAuthState = { state, codeVerifier: verifier, expiresAt: Date.now() + STATE_EXPIRY_MS };
  const query = new URLSearchParams({
    code: 'true',
    client_id: config.clientId,
    response_type: 'code',
    redirect_uri: config.redirectUri,
    scope: config.scopes,
    code_challenge: challenge,
    code_challenge_method: 'S256',
    state,
  });
  const url = `${config.authorizeUrl}?${query}`;
  onStatus?.('Opening browser for authentication...');
  await openUrl(url);
  onStatus?.('Waiting for you to copy the authorization code...');
  return url;
}

/** A refused code leaves the sign-in pending, so that another can be tried. */
export async function exchangeClaudeCode(
  pastedCode: string,
  onStatus?: StatusListener,
): Promise<LlmOAuthTokens> {
  // Held in a local because another start can replace the module variable while the request is
  // running.
  const pending = currentOAuthState;
  if (!pending) throw new Error('No OAuth state found. Please start the authentication flow again.');
  if (!hasValidOAuthState()) {
    clearOAuthState();
    throw new Error('OAuth state expired (older than 10 minutes). Please try again.');
  }
  onStatus?.('Exchanging authorization code for tokens...');
  const { scope, ...tokens } = await requestClaudeTokens('exchange', {
    grant_type: 'authorization_code',
    // The provider's page shows "code#state".
    code: pastedCode.replace(/[#&].*/s, ''),
    redirect_uri: getClaudeOAuthConfig().redirectUri,
    code_verifier: pending.codeVerifier,
    state: pending.state,
  });
  // Compares identity, so an exchange that ends after a second start does not wipe the newer
  // sign-in.
  if (currentOAuthState === pending) clearOAuthState();
  onStatus?.('Authentication successful!');
  // Scopes arrive as one string, so "x y" becomes two entries; a reply without any gets the
  // defaults.
  return { ...tokens, scopes: scope ? scope.split(' ') : DEFAULT_SCOPES };
}
