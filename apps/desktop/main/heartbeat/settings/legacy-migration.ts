/*
 * Copies heartbeat settings from the local configuration into the backend's record. The candidate
 * goes through at most two rounds of GET and PUT, the second only after a 409, and each PUT builds
 * on the record read in the same round. The outcome goes on the span and decides whether the
 * configuration is marked as migrated. Once it is marked, later calls return before any request.
 */
import type { Span } from '@opentelemetry/api';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { type HeartbeatChoices, hasNoHeartbeatChoices } from '@ostral/core/heartbeat/heartbeat-settings';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { loadStoredConfig, withConfig } from '@ostral/shared/config/config-file';
import { mainLog } from '@ostral/shared/logging/logger';
import { withSpan } from '@ostral/shared/telemetry/spans';
import {
  buildLegacyCandidate,
  buildLegacySpanAttrs,
  canSeedLegacyHeartbeatActivation,
  hasLegacyCustomizations,
  mergeLegacyHeartbeatActivation,
} from './legacy-candidate';
import { getHeartbeatSettings, isConflict, putHeartbeatSettings, type SettingsFailure } from './settings-api';

type MigrationOutcome =
  'uploaded' | 'backend_non_empty' | 'get_failed' | 'retry_get_failed' | 'put_failed' | 'retry_conflict';

const NEXT_LAUNCH = 'will retry next launch';

/**
 * The prefix goes into span keys and into the outcome itself: `retry_` gives `retry_get_failed`.
 * The literal types from `as const` let the compiler check that result against `MigrationOutcome`.
 */
const ROUNDS = [
  {
    prefix: '',
    read: 'GET',
    onReadFailure: 'skipping this launch',
    occupied: 'backend already has settings, skipping upload and marking migrated',
  },
  {
    prefix: 'retry_',
    read: 'retry GET',
    onReadFailure: NEXT_LAUNCH,
    occupied: 'PUT 409 and retry GET found real settings, marking migrated',
  },
] as const;

function markMigrated(): void {
  // `??=` keeps the first timestamp if there is one. The reset counts the days since the migration
  // from it.
  withConfig((config) => {
    config.heartbeatMigratedToBackend = true;
    config.heartbeatMigratedAt ??= new Date().toISOString();
  });
}

async function upload(
  backendFetch: BackendFetch,
  candidate: HeartbeatChoices,
  span: Span,
): Promise<MigrationOutcome> {
  function noteFailure(reply: SettingsFailure, key: string, request: string, consequence: string): void {
    // An envelope error comes with a success status, so the status on the span would not show the
    // failure without this code.
    if (reply.kind === 'envelope_error')
      span.setAttribute(`migration.${key}_envelope_error_code`, reply.error.code);
    const what = reply.kind === 'http_error' ? `returned ${reply.status}` : 'envelope error';
    mainLog.warn(`heartbeat migration: ${request} ${what}; ${consequence}`, reply.error);
  }

  for (const round of ROUNDS) {
    const read = await getHeartbeatSettings(backendFetch);
    span.setAttribute(`migration.http.${round.prefix}get_status`, read.status);
    if (read.kind !== 'ok') {
      noteFailure(read, `${round.prefix}get`, round.read, round.onReadFailure);
      return `${round.prefix}get_failed`;
    }
    const canSeed = canSeedLegacyHeartbeatActivation(read.settings);
    // Only the first read shows the backend as it was before this migration tried to write, so the
    // second round must not overwrite these attributes. A record with nothing but a sprite is not
    // empty, yet dormant.
    if (round === ROUNDS[0]) {
      const isEmpty = hasNoHeartbeatChoices(read.settings);
      span.setAttributes({
        'migration.backend_was_empty': isEmpty,
        'migration.backend_was_dormant_identity_only': canSeed && !isEmpty,
      });
    }
    // This holds in the second round too: the write that caused the 409 may have stored real
    // choices, and the old local ones must not replace them.
    if (!canSeed) {
      mainLog.info(`heartbeat migration: ${round.occupied}`);
      return 'backend_non_empty';
    }

    const written = await putHeartbeatSettings(
      backendFetch,
      mergeLegacyHeartbeatActivation(read.settings, candidate),
    );
    span.setAttribute(`migration.http.${round.prefix}put_status`, written.status);
    if (written.kind === 'ok') {
      const counts = `${candidate.workspaceIds.length} workspaces, ${Object.keys(candidate.global).length} global keys, 0 overrides`;
      mainLog.info(`heartbeat migration: uploaded legacy settings (${counts})`);
      return 'uploaded';
    }
    // Only a 409 goes on to the next round, with a fresh read. Another refusal, such as a 500,
    // ends the attempt here.
    if (!isConflict(written)) {
      noteFailure(written, 'put', 'PUT', NEXT_LAUNCH);
      return 'put_failed';
    }
    span.setAttribute('migration.cas_retry_used', true);
  }
  mainLog.warn(`heartbeat migration: retry PUT 409; ${NEXT_LAUNCH}`);
  return 'retry_conflict';
}

/**
 * Moves the settings of older versions to the backend, once, and never over settings that are there already. After a
 * passing failure the configuration stays unmarked, and the next launch tries again.
 */
export async function migrateHeartbeatSettingsToBackendIfNeeded(
  backendFetch: BackendFetch,
): Promise<{ uploaded: boolean }> {
  const config = loadStoredConfig();
  // This comes before the span is opened, so a launch after the migration leaves no trace of one.
  if (!config || config.heartbeatMigratedToBackend) return { uploaded: false };
  const candidate = buildLegacyCandidate(config);

  return withSpan('heartbeat.migrate_to_backend', buildLegacySpanAttrs(candidate), async (span) => {
    // Having nothing to move also counts as done. The configuration is marked without a request,
    // and the next launch stops at the check above.
    if (!hasLegacyCustomizations(candidate)) {
      span.setAttribute('migration.outcome', 'no_legacy');
      markMigrated();
      return { uploaded: false };
    }
    try {
      const outcome = await upload(backendFetch, candidate, span);
      span.setAttribute('migration.outcome', outcome);
      // These two outcomes are final. The others leave the configuration unmarked, which is what
      // makes the next launch try again.
      if (outcome === 'uploaded' || outcome === 'backend_non_empty') markMigrated();
      return { uploaded: outcome === 'uploaded' };
    } catch (error) {
      span.setAttributes({
        'migration.outcome': 'exception',
        'migration.exception_message': toErrorMessage(error),
      });
      mainLog.warn(`heartbeat migration: transient failure, ${NEXT_LAUNCH}`, error);
      return { uploaded: false };
    }
  });
}
