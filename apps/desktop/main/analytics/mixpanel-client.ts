/*
 * Queues analytics records in memory and posts them to Mixpanel in batches. Events and profile
 * updates wait in separate queues. The first record queued starts a ten-second timer, and that
 * timer or a caller's flush sends both queues, events first. Sends are chained on one promise, so
 * two flushes do not post at the same time.
 */
import { mainLog } from '@ostral/shared/logging/logger';

export type Properties = Record<string, unknown>;

export interface AnalyticsClient {
  track(event: string, properties: Properties): void;
  updateProfile(userId: string, operation: '$set' | '$set_once' | '$add', properties: Properties): void;
  /** Sends everything queued. Never rejects. */
  flush(): Promise<void>;
}

const MIXPANEL_URL = 'https://api.mixpanel.com';
const BATCH_SIZE = 50;
const BATCH_DELAY_MS = 10_000;
const REQUEST_TIMEOUT_MS = 15_000;

/** Batches in memory. A batch that cannot be delivered is dropped. */
export function createMixpanelClient(token: string, baseUrl = MIXPANEL_URL): AnalyticsClient {
  const queues = { track: [] as unknown[], engage: [] as unknown[] };
  let timer: NodeJS.Timeout | undefined;
  let sending = Promise.resolve();

  async function post(endpoint: keyof typeof queues): Promise<void> {
    // A batch leaves its queue as its request is built, so a failed one is not tried again and the
    // loop moves on. 120 records take three requests: 50, 50 and 20.
    while (queues[endpoint].length > 0) {
      try {
        const response = await fetch(`${baseUrl}/${endpoint}?ip=0`, {
          method: 'POST',
          headers: { 'Content-Type': 'application/json' },
          body: JSON.stringify(queues[endpoint].splice(0, BATCH_SIZE)),
          signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
        });
        await response.body?.cancel();
        if (!response.ok) throw new Error(`HTTP ${response.status}`);
      } catch (error) {
        mainLog.warn('[analytics] Failed to send a batch:', error);
      }
    }
  }

  function flush(): Promise<void> {
    clearTimeout(timer);
    timer = undefined;
    // `post` catches its own errors, so the chain never rejects and a later flush still runs.
    sending = sending.then(() => post('track')).then(() => post('engage'));
    return sending;
  }

  function enqueue(endpoint: keyof typeof queues, record: unknown): void {
    queues[endpoint].push(record);
    // A running timer is kept, so later records do not put off the send. Unref lets the process
    // exit while it waits.
    timer ??= setTimeout(flush, BATCH_DELAY_MS).unref();
  }

  return {
    // Token and time come last and win over properties of the same name. The time is that of
    // queueing, not of sending.
    track: (event, properties) =>
      enqueue('track', { event, properties: { ...properties, token, time: Date.now() } }),
    updateProfile: (userId, operation, properties) =>
      enqueue('engage', { $token: token, $distinct_id: userId, [operation]: properties }),
    flush,
  };
}
