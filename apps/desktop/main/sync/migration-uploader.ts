/*
 * Posts the collected skills, memory and automations as three separate streams and reduces their
 * results to one outcome. A refusal by the server's rules is kept apart from a failure that may
 * pass, because callers report them differently. No upload state is stored: each pass collects and
 * sends everything again. The only shared state is the promise of the pass in progress.
 */
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { mainLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { createApiClient } from '../backend/api-client';
import type { BackendFetch } from '../backend/backend-fetch';
import { type CollectorDeps, collectUploads } from './collect-uploads';

type StreamOutcome = 'ok' | 'disabled' | 'rejected' | 'transport_error';
type MigrationOutcome = 'ok' | 'rejected' | 'disabled' | 'failed';

export interface MigrationUploader {
  /** One upload pass, shared by the calls that overlap it. Never rejects. */
  sync(): Promise<MigrationOutcome>;
}

const DISABLED_CODE = 'migration-sync/disabled';
export const DETERMINISTIC_REJECTION_PREFIX = 'desktop-migration/';

export function createMigrationUploader(
  backendFetch: BackendFetch,
  sources: CollectorDeps,
): MigrationUploader {
  const api = createApiClient(backendFetch);
  let running: Promise<MigrationOutcome> | undefined;

  // Left behind by earlier releases, and read by nothing.
  void rm(join(getConfigDir(), 'migration-upload-state.json'), { force: true }).catch(() => undefined);

  async function push(stream: string, body: unknown): Promise<StreamOutcome> {
    // A request that fails becomes an outcome instead of a rejection, so one stream cannot cut
    // short the wait for the other two.
    const reply = await api
      .post(`/api/v1/desktop-migration/${stream}`, z.unknown(), { body })
      .catch(() => undefined);
    if (!reply) return 'transport_error';
    if (reply.ok) return 'ok';
    const { code } = reply.error;
    if (code === DISABLED_CODE) return 'disabled';
    // Only codes under this prefix are final; any other code, apart from the disabled one handled
    // above, counts as transient.
    const isFinal = code.startsWith(DETERMINISTIC_REJECTION_PREFIX);
    mainLog.warn(`[migration-upload] ${isFinal ? 'rejected' : 'transient upload error'}`, { stream, code });
    return isFinal ? 'rejected' : 'transport_error';
  }

  async function attempt(): Promise<MigrationOutcome> {
    const { skills, documents, automations } = collectUploads(sources);
    const outcomes = await Promise.all([
      push('skills', { skills }),
      push('memory', { documents }),
      push('automations', { automations }),
    ]);
    // The order sets the precedence: disabled, then transport error, then rejected. For example,
    // ['ok', 'rejected', 'transport_error'] gives 'failed', not 'rejected'.
    if (outcomes.includes('disabled')) return 'disabled';
    if (outcomes.includes('transport_error')) {
      mainLog.warn('[migration-upload] transport error');
      return 'failed';
    }
    mainLog.info('[migration-upload] synced', {
      skills: skills.length,
      documents: documents.length,
      automations: automations.length,
    });
    return outcomes.includes('rejected') ? 'rejected' : 'ok';
  }

  return {
    sync() {
      // Overlapping calls get the promise already stored. Promise callbacks are deferred, so the
      // reset runs after this assignment even if the attempt fails at once, and the next call then
      // starts a new pass.
      running ??= attempt()
        .catch((error): MigrationOutcome => {
          mainLog.warn('[migration-upload] collect/push failed', String(error));
          return 'failed';
        })
        .finally(() => {
          running = undefined;
        });
      return running;
    },
  };
}
