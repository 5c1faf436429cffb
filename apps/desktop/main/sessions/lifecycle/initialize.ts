import { deleteUnusedDraftFiles } from '@ostral/shared/config/draft-files';
import { migrateOrphanedDefaultConnections } from '@ostral/shared/config/llm-connections';
import { migrateOpusEffortDowngradeIfNeeded } from '../../config-migrations/opus-effort-downgrade';
import { createConfigMigrations, runConfigMigrations } from '../../config-migrations/run-config-migrations';
import { cleanupSessionConfigWatchers } from '../config-watcher/workspace-config-watchers';
import { reinitializeAuth } from '../connections/agent-credentials';
import { returnAnswers } from '../prompts/answer-drafts';
import type { SessionContext } from '../session-context';
import { watchIdleEngines } from '../turn/end-idle-engines';
import { releaseSession } from './delete-session';
import { loadSessions } from './load-sessions';

/** Automation runs from before they were created hidden. */
function migrateAutomationSessionsHidden(context: SessionContext): void {
  const shown = context.sessions
    .list()
    .filter(({ triggeredBy, hidden }) => triggeredBy?.automationId && !hidden);
  if (shown.length === 0) return;
  for (const session of shown) {
    session.hidden = true;
    context.persistSession(session);
  }
  const workspaceCount = new Set(shown.map(({ workspace }) => workspace.id)).size;
  context.log.info(`Hid ${shown.length} automation session(s) in ${workspaceCount} workspace(s)`);
}

export async function initialize(context: SessionContext): Promise<void> {
  const { services, log } = context;
  context.claudeRuntimeConfig = services.resolveClaudeRuntime();
  log.info('Resolved Claude runtime config', context.claudeRuntimeConfig.diagnostics);
  migrateOrphanedDefaultConnections();
  migrateOpusEffortDowngradeIfNeeded();
  runConfigMigrations(createConfigMigrations(services.proxyUrl));
  // A connection without its key fails its own turns; the sessions must open all the same.
  await reinitializeAuth(context).catch((error: unknown) =>
    log.warn('Failed to resolve the credentials of the default connection:', error),
  );
  await loadSessions(context);
  returnAnswers(context);
  await deleteUnusedDraftFiles().catch((error: unknown) =>
    log.warn('Failed to clear away the files of sent messages:', error),
  );
  migrateAutomationSessionsHidden(context);
  context.stopIdleEngineWatch = watchIdleEngines(context);
}

/** At quit, after the writes were flushed. The engines are this manager's children, so they end here. */
export function cleanup(context: SessionContext): void {
  context.log.info('Cleaning up resources...');
  context.stopIdleEngineWatch?.();
  cleanupSessionConfigWatchers(context);
  for (const session of context.sessions.values()) releaseSession(context, session);
  // With the registry empty, no follow-up that is still scheduled can start another engine.
  context.sessions.clear();
  context.log.info('Cleanup complete');
}
