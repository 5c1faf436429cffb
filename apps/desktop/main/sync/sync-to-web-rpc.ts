/*
 * Answers two calls: one starts a sync on the server, the other tells when the last one succeeded.
 * A run first pushes local data through the uploader, then asks the server to sync, then stores
 * the returned time in a small JSON file that the state call reads back. Server refusals are
 * translated into messages for the user.
 */
import { join } from 'node:path';
import { fail, type IpcFailure, ok } from '@ostral/contract/envelope';
import type { SyncToWebRpc } from '@ostral/contract/rpc/sync-to-web';
import type { BackendError } from '@ostral/core/account/backend-envelope';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { atomicWriteJson } from '@ostral/shared/files/atomic-write';
import { readJsonFile } from '@ostral/shared/files/read-json';
import { z } from 'zod';
import { slowJsonRequest } from '../backend/api-client';
import { readBackendData, readBackendError } from '../backend/backend-envelope';
import type { BackendFetch } from '../backend/backend-fetch';
import type { Handlers } from '../ipc/handlers';
import { DETERMINISTIC_REJECTION_PREFIX, type MigrationUploader } from './migration-uploader';

const syncState = z.object({ lastSyncedAt: z.string() });
/**
 * Unknown keys are kept and passed on to the caller. The default gives `attention` an array even
 * when the server omits it, which the push further down relies on.
 */
const syncResult = z.looseObject({
  lastSyncedAt: z.string(),
  attention: z.array(z.looseObject({ stream: z.string(), reason: z.string() })).default([]),
});

const RETRY = { kind: 'retry' } as const;
/**
 * These are compared after the prefix has been removed, so they must be listed without it.
 */
const PASSING_FAILURES = new Set([
  'exporter_unavailable',
  'malformed_page',
  'contract_version_unsupported',
  'provisioning_failed',
  'stream_error',
  'deadline_exceeded',
  'transport_error',
]);

function statePath(): string {
  return join(getConfigDir(), 'sync-to-web-state.json');
}

function describeRefusal(error: Partial<BackendError>): IpcFailure {
  // 'desktop-migration/sync_in_progress' becomes 'sync_in_progress'. An error without a code
  // becomes 'internal' and falls through to the last line.
  const code = error.code?.replace(DETERMINISTIC_REJECTION_PREFIX, '') ?? 'internal';
  // The one refusal without a retry hint, since trying again would not configure the server.
  if (code === 'not_configured') return fail('provider_unavailable', "Sync to Web isn't available yet.");
  if (code === 'sync_in_progress')
    return fail('conflict', 'A sync is already running. Try again in a couple of minutes.', RETRY);
  if (PASSING_FAILURES.has(code))
    return fail('provider_unavailable', "Sync couldn't complete. Please try again.", RETRY);
  return fail('internal', error.message || 'Sync failed. Please try again.', RETRY);
}

export function createSyncToWebRpcs(deps: {
  backendFetch: BackendFetch;
  migrationUploader?: MigrationUploader;
}): Handlers<SyncToWebRpc> {
  return {
    'syncToWeb.getState': async () => {
      // A missing, unreadable or malformed file all read as "never synced" and do not fail the
      // call.
      const state = syncState.safeParse(await readJsonFile(statePath()).catch(() => undefined)).data;
      return ok({ lastSyncedAt: state?.lastSyncedAt ?? null });
    },

    'syncToWeb.run': async () => {
      // Awaited first, so the server's sync starts after the local data has been sent. A poor
      // outcome does not stop the run; it is only reported at the end.
      const upload = await deps.migrationUploader?.sync();
      const response = await deps
        .backendFetch('/api/v1/desktop-migration/sync', slowJsonRequest('POST', {}))
        .catch(() => undefined);
      if (!response)
        return fail('provider_unavailable', "Couldn't reach the server. Please try again.", RETRY);
      if (!response.ok) return describeRefusal(await readBackendError(response));

      const result = await readBackendData(response, syncResult);
      // The sync has happened, whether or not its time can be remembered.
      await atomicWriteJson(statePath(), { lastSyncedAt: result.lastSyncedAt }).catch(() => undefined);
      // A disabled upload or an absent uploader adds no note, because nothing was attempted that
      // could be incomplete.
      if (upload === 'failed' || upload === 'rejected')
        result.attention.push({ stream: 'local', reason: 'local_upload_incomplete' });
      return ok(result);
    },
  };
}
