/*
 * Lends out an agent for writing titles: the session's own if it has one, otherwise a temporary
 * one built from the session's connection. Borrowers treat both alike and must call `release` when
 * they are done. A failed build is logged and ends as null, so borrowers test for null instead of
 * catching.
 */
import { FACTORY_DEFAULT_MODEL } from '@ostral/core/models/model-registry';
import { createBackendFromConnection } from '@ostral/shared/agent/backend-factory';
import type { ClaudeAgent } from '@ostral/shared/agent/claude-agent';
import { resolveSessionLaunchContext } from '../../session-runtime/launch/launch-context';
import type { SessionRuntimeAgent } from '../../session-runtime/session-runtime-agent';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

/**
 * Only the two title methods are exposed, because the agent behind them may be the one that runs
 * the chat.
 */
interface TitleAgentLoan {
  agent: Pick<SessionRuntimeAgent, 'generateTitle' | 'regenerateTitle'>;
  release(): void;
}

async function createTemporaryTitleAgent(
  { services, log }: SessionContext,
  session: SessionInstance,
): Promise<ClaudeAgent | null> {
  try {
    const { connection, miniModel, envOverrides, compatibility } = await resolveSessionLaunchContext(
      session,
      { ...services, log, defaultModel: FACTORY_DEFAULT_MODEL },
    );
    if (!connection) return null;
    const { workspace } = session;
    const now = Date.now();
    return createBackendFromConnection(connection.slug, {
      workspace,
      miniModel,
      envOverrides,
      mcpMode: 'none',
      isHeadless: true,
      // An agent's tool callbacks are registered under this id, and removed with the agent.
      session: {
        id: `title-${session.id}`,
        workspaceRootPath: workspace.rootPath,
        llmConnection: compatibility.llmConnection,
        createdAt: now,
        lastUsedAt: now,
      },
    });
  } catch (error) {
    log.error(`Failed to create temporary agent for session ${session.id}:`, error);
    return null;
  }
}

/** The session's own agent, or else a temporary one that `release` destroys. */
export async function borrowTitleAgent(
  context: SessionContext,
  session: SessionInstance,
): Promise<TitleAgentLoan | null> {
  // The session goes on using its own agent, so this `release` must do nothing.
  if (session.agent) return { agent: session.agent, release() {} };
  const agent = await createTemporaryTitleAgent(context, session);
  // A null agent passes through as null, and there is then nothing to release.
  return agent && { agent, release: () => agent.destroy() };
}
