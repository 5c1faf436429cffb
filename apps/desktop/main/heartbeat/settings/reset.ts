/*
 * Resets the heartbeat in the backend first and then on this machine. `rewriteSettings` throws on
 * failure, so the local part runs only after the backend has stored the reset record. That record
 * is adopted, the runs that the user has used are kept as ordinary chats, and the remaining
 * heartbeat sessions, the memory files and the scheduler state are removed.
 */
import { existsSync, readFileSync, rmSync } from 'node:fs';
import type { Attributes } from '@opentelemetry/api';
import { isHeartbeatSession } from '@ostral/core/heartbeat/heartbeat-session';
import type { HeartbeatChoices, HeartbeatSettings } from '@ostral/core/heartbeat/heartbeat-settings';
import { shouldAutoActivateHeartbeatWorkspace } from '@ostral/core/heartbeat/workspace-activation';
import { getHeartbeatMemoryPath } from '@ostral/shared/config/config-dir';
import { loadStoredConfig } from '@ostral/shared/config/config-file';
import {
  clearAllHeartbeatSessionIds,
  getAllHeartbeatSessionIds,
} from '@ostral/shared/config/heartbeat-session-ids';
import { mainLog } from '@ostral/shared/logging/logger';
import { isPlainPathSegment } from '@ostral/shared/paths/path-segment';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { adoptSession } from '../../sessions/metadata/adopt-session';
import { findUsedRuns } from '../../sessions/metadata/used-runs';
import { clearHeartbeatSchedulerState } from '../schedule/scheduler-state';
import type { HeartbeatServiceContext } from '../service-context';
import { adoptWrite } from './adopt-write';
import { rewriteSettings } from './rewrite-settings';

const DAY_MS = 86_400_000;

function describeReset(cached: HeartbeatSettings | null, migratedAt = ''): Attributes {
  // A timestamp that cannot be parsed makes `days` NaN, and then both day attributes are left out.
  // The value is fractional: 36 hours give 1.5, and exactly 7 days still count as within the week.
  const days = (Date.now() - Date.parse(migratedAt)) / DAY_MS;
  return {
    'recovery.action': 'reset',
    'recovery.preserved_sprite_id': Boolean(cached?.global.spriteId),
    'recovery.preserved_sprite_name': Boolean(cached?.global.spriteName),
    'recovery.had_workspaces_enabled': cached?.workspaceIds.length ?? 0,
    'recovery.had_global_keys': Object.keys(cached?.global ?? {}).length,
    'recovery.had_workspace_overrides': Object.keys(cached?.workspaceOverrides ?? {}).length,
    'recovery.migration_timestamp_known': !Number.isNaN(days),
    ...(!Number.isNaN(days) && {
      'recovery.days_since_migration': days,
      'recovery.within_7d_of_migration': days <= 7,
    }),
  };
}

/** Every workspace stays off until the user turns it on: otherwise the next look at its apps would. */
function onlyTheCompanion(settings: HeartbeatSettings): HeartbeatChoices {
  const { global, workspaceIds, workspaceOverrides } = settings;
  // A workspace that is enabled and also has an override appears here twice. `Object.fromEntries`
  // below keeps one entry for it.
  const known = [...workspaceIds, ...Object.keys(workspaceOverrides)];
  const off = known.filter((id) => !shouldAutoActivateHeartbeatWorkspace(settings, id));
  // Whatever else an override held is dropped: a listed workspace keeps only the disabled flag.
  // Global keys other than the sprite's id and name go as well.
  return {
    global: { spriteId: global.spriteId ?? undefined, spriteName: global.spriteName ?? undefined },
    workspaceIds: [],
    workspaceOverrides: Object.fromEntries(off.map((id) => [id, { explicitlyDisabled: true }])),
    introSeen: true,
  };
}

function deleteMemoryFile(path: string, description: string): void {
  if (!existsSync(path)) return;
  rmSync(path);
  mainLog.info(`HeartbeatService: deleted ${description}`);
}

/** They become ordinary chats: with the heartbeat off, no later run would lead to them. */
async function keepUsedRuns({ sessionManager }: HeartbeatServiceContext): Promise<void> {
  const { context } = sessionManager;
  const runs = context.sessions.list().filter(isHeartbeatSession);
  for (const run of await findUsedRuns(context, runs)) adoptSession(context, run);
}

async function removeLocalTraces(
  service: HeartbeatServiceContext,
  enabledWorkspaceIds: readonly string[],
  legacySessionId: string | undefined,
): Promise<void> {
  const { sessionManager, broadcastInvalidation } = service;
  // This has to come before the sessions are gathered: a run that has become an ordinary chat no
  // longer passes `isHeartbeatSession`, and so escapes the deletion below.
  await keepUsedRuns(service);
  const legacyIds = getAllHeartbeatSessionIds();
  const sessions = sessionManager.getSessions().filter(isHeartbeatSession);
  // The user may have gone on in a session of an older version.
  const isOwn = (id: string) => {
    // An id without a known session still counts as the heartbeat's own, so its deletion is tried.
    // Only a session that is known and is not a heartbeat one is spared.
    const session = sessionManager.context.sessions.get(id);
    return !session || isHeartbeatSession(session);
  };
  // The configuration, the stored ids and the session list can name the same session, and the set
  // keeps it once. A missing legacy id becomes an empty array, which `flat` removes.
  const sessionIds = new Set(
    [legacySessionId ?? [], Object.values(legacyIds), sessions.map(({ id }) => id)].flat().filter(isOwn),
  );
  // A workspace may have a memory file but no session left, so the ids of the enabled workspaces
  // are added to those found through sessions.
  const workspaceIds = new Set([
    ...Object.keys(legacyIds),
    ...sessions.map(({ workspaceId }) => workspaceId),
    ...enabledWorkspaceIds,
  ]);

  let deletedAny = false;
  for (const sessionId of sessionIds) {
    mainLog.info(`HeartbeatService: deleting heartbeat session ${sessionId}`);
    // A failed deletion is only logged, so that the other sessions, the memory files and the
    // scheduler state are still dealt with.
    try {
      await sessionManager.deleteSession(sessionId);
      deletedAny = true;
    } catch (error) {
      mainLog.warn(`HeartbeatService: failed to delete session ${sessionId}`, error);
    }
  }
  // Some of the ids come from the backend, and each becomes part of a path.
  for (const id of [...workspaceIds].filter(isPlainPathSegment))
    deleteMemoryFile(getHeartbeatMemoryPath(id), `heartbeat memory file for workspace ${id}`);
  // This must come after `getAllHeartbeatSessionIds` above, since the ids to delete are read from
  // there.
  clearAllHeartbeatSessionIds();
  clearHeartbeatSchedulerState();
  const legacyMemory = getHeartbeatMemoryPath();
  // One that begins with front matter is a memory of the user's, on that subject.
  if (existsSync(legacyMemory) && !readFileSync(legacyMemory, 'utf8').startsWith('---'))
    deleteMemoryFile(legacyMemory, 'legacy heartbeat memory file');
  if (deletedAny) broadcastInvalidation('sessions');
}

/** Back to the defaults, but for the companion's look and name. Nothing local goes unless the backend agreed. */
export function resetHeartbeatSettings(context: HeartbeatServiceContext): Promise<void> {
  const config = loadStoredConfig();
  // Taken before the rewrite, because `adoptWrite` offers the store a record whose `workspaceIds`
  // is empty. `removeLocalTraces` needs the old list to find the memory files.
  const cached = context.settings.current;
  return withSpan(
    'heartbeat.recovery_used',
    describeReset(cached, config?.heartbeatMigratedAt),
    async (span) => {
      const { stored } = await rewriteSettings(context.backendFetch, 'reset', span, onlyTheCompanion);
      // `stored` is null only if the change answers null, which `onlyTheCompanion` does not do.
      // The check is there for the type.
      if (stored) adoptWrite(context, stored);
      await removeLocalTraces(context, cached?.workspaceIds ?? [], config?.heartbeatSessionId);
      span.setAttribute('recovery.outcome', 'success');
    },
  );
}
