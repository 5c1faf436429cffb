/*
 * Runs a cycle of read, change and write on the backend's heartbeat record for the writers named
 * in `WRITERS`. `attemptTwice` does the work and throws on failure. `rewriteSettings` notes the
 * kind of failure on the caller's span and throws the same error again, so the caller still has to
 * deal with it. `change` may run twice, each time on a freshly read record, and should therefore
 * depend on its argument alone.
 */
import type { Span } from '@opentelemetry/api';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { HeartbeatChoices, HeartbeatSettings } from '@ostral/core/heartbeat/heartbeat-settings';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { getHeartbeatSettings, isConflict, putHeartbeatSettings, type SettingsFailure } from './settings-api';

/** How each writer is named in its errors and on its span. */
const WRITERS = {
  activation: { prefix: 'heartbeat.activation', putStatus: 'heartbeat.activation.put_status' },
  reset: { prefix: 'recovery', putStatus: 'recovery.http.put_status' },
};

type Writer = keyof typeof WRITERS;

/**
 * Marks the failures that the backend answered with. The catch in `rewriteSettings` tells them by
 * this class from a missing network or an error thrown by `change`.
 */
class SettingsRequestError extends Error {}

function requestError(writer: Writer, method: 'GET' | 'PUT', reply: SettingsFailure): Error {
  const request = `heartbeat ${writer} ${method}`;
  if (reply.kind === 'envelope_error')
    return new SettingsRequestError(`${request} envelope error: ${reply.error.message}`);
  return new SettingsRequestError(
    `${request} failed: ${reply.status}${method === 'PUT' ? ` ${reply.body}` : ''}`,
  );
}

interface Rewrite {
  /** The record that `change` was given. */
  base: HeartbeatSettings;
  /** Null when `change` answered null. */
  stored: HeartbeatSettings | null;
}

async function attemptTwice(
  backendFetch: BackendFetch,
  writer: Writer,
  span: Span,
  change: (base: HeartbeatSettings) => HeartbeatChoices | null,
): Promise<Rewrite> {
  const { prefix, putStatus } = WRITERS[writer];
  for (const isRetry of [false, true]) {
    if (isRetry) span.setAttribute(`${prefix}.cas_retry_used`, true);
    const read = await getHeartbeatSettings(backendFetch);
    if (read.kind !== 'ok') throw requestError(writer, 'GET', read);
    const base = read.settings;
    const changed = change(base);
    if (!changed) return { base, stored: null };

    // `updatedAt` is that of the record just read. If another write came in between, the backend
    // answers 409 instead of overwriting it.
    const written = await putHeartbeatSettings(backendFetch, { ...changed, updatedAt: base.updatedAt });
    span.setAttribute(putStatus, written.status);
    if (written.kind === 'ok') return { base, stored: written.settings };
    if (written.kind === 'envelope_error')
      span.setAttribute(`${prefix}.put_envelope_error_code`, written.error.code);
    // A 409 does not throw here but starts the second round. After a second 409 the loop ends, and
    // the error below it is thrown.
    if (!isConflict(written)) throw requestError(writer, 'PUT', written);
  }
  throw new SettingsRequestError(`heartbeat ${writer} PUT failed: persistent conflict after retry`);
}

/** Reads the record, changes it and writes it back, once more after a conflict. A failure is noted on the span. */
export async function rewriteSettings(...args: Parameters<typeof attemptTwice>): Promise<Rewrite> {
  try {
    return await attemptTwice(...args);
  } catch (error) {
    const [, writer, span] = args;
    const { prefix } = WRITERS[writer];
    // `put_failed` stands for every failure that was answered: a refused GET, a refused PUT or a
    // second conflict. The rest, such as a lost network, is an `exception`.
    if (error instanceof SettingsRequestError) span.setAttribute(`${prefix}.outcome`, 'put_failed');
    else
      span.setAttributes({
        [`${prefix}.outcome`]: 'exception',
        [`${prefix}.exception_message`]: toErrorMessage(error),
      });
    throw error;
  }
}
