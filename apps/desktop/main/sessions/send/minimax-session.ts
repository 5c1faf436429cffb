import { isMiniMaxConnection } from '@ostral/core/llm-connections/provider-presets';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import { getLlmConnection } from '@ostral/shared/config/llm-connections';
import type { SessionInstance } from '../session-instance';

/** A running turn on MiniMax is never cut short by a new message, and its transcript is not read back. */
export function isMiniMaxManagedSession(session: SessionInstance): boolean {
  const slug = getSelectedSessionConnectionSlug(session.connectionBinding);
  return slug !== undefined && isMiniMaxConnection(getLlmConnection(slug) ?? { slug });
}
