import type { LlmDeps } from './llm-deps';

/**
 * Takes up a change that is stored already, for the default connection unless another is named. A missing key is
 * logged and shown at the connection itself, and does not make the change a failure.
 */
export async function adoptConnection({ sessionManager }: Pick<LlmDeps, 'sessionManager'>, slug?: string) {
  await sessionManager.reinitializeAuth(slug).catch(() => undefined);
}
