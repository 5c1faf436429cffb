/*
 * Hides the query function behind a one-method interface, which another implementation can stand
 * in for.
 */
import type { Options, Query } from '@anthropic-ai/claude-agent-sdk';
import { type GetOAuthToken, type QueryInput, query } from '@ostral/claude-agent-sdk/query';

/** The port through which every run of the engine starts. */
export interface ClaudeRuntime {
  startQuery(input: { prompt: QueryInput['prompt']; options: Options; getOAuthToken?: GetOAuthToken }): Query;
}

export function createRealClaudeRuntime(): ClaudeRuntime {
  return {
    // Without a token getter the options pass through as they are, with no undefined getOAuthToken
    // key.
    startQuery: ({ prompt, options, getOAuthToken }) =>
      query({ prompt, options: getOAuthToken ? { ...options, getOAuthToken } : options }),
  };
}
