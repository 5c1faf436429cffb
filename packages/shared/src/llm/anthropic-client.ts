import Anthropic from '@anthropic-ai/sdk';
import type { AnthropicConnectionAuth } from '../auth/connection-auth';
import { getDefaultAnthropicUrl } from './default-base-url';

/** The beta that a request with a subscription's token must name. */
export const ANTHROPIC_OAUTH_BETA = 'oauth-2025-04-20';

/** The user is waiting in front of these calls. */
const REQUEST_TIMEOUT_MS = 60_000;

/**
 * A client for direct calls. Every field is set, because the library falls back to the environment, which holds
 * the credential and address of whichever connection was initialised last.
 */
export function createAnthropicClient(
  { kind, value }: Pick<AnthropicConnectionAuth, 'kind' | 'value'>,
  baseUrl?: string | null,
): Anthropic {
  return new Anthropic({
    baseURL: baseUrl || getDefaultAnthropicUrl(),
    apiKey: kind === 'apiKey' ? value : null,
    authToken: kind === 'authToken' ? value : null,
    timeout: REQUEST_TIMEOUT_MS,
  });
}
