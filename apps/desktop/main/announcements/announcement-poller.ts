/*
 * Polls the backend for the current announcement and reports changes through a callback. One
 * poll's end schedules the next, after fifteen minutes or, while requests fail, after a wait that
 * doubles. The last acknowledged id is kept in a file in the config folder. It goes out with each
 * request and is compared with the answer, so that announcement stays hidden after a restart too.
 */
import { join } from 'node:path';
import type { Announcement } from '@ostral/contract/announcement';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isRecord } from '@ostral/core/json/is-record';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { readSettingsFile } from '@ostral/shared/config/settings-file';
import { atomicWriteJsonSync } from '@ostral/shared/files/atomic-write';
import { mainLog } from '@ostral/shared/logging/logger';
import { buildUrl } from '../backend/api-client';
import type { BackendFetch } from '../backend/backend-fetch';

const POLL_INTERVAL_MS = 15 * 60_000;
/**
 * Repeated failures give waits of 30, 60 and 120 minutes, then 240 from there on.
 */
const MAX_POLL_INTERVAL_MS = 4 * 60 * 60_000;

const statePath = () => join(getConfigDir(), 'announcements.json');

function readLastAckedId(): string | undefined {
  const id = readSettingsFile(statePath())?.lastAckedId;
  return typeof id === 'string' && id ? id : undefined;
}

function isAnnouncement(value: unknown): value is Announcement {
  return isRecord(value) && typeof value.id === 'string' && value.id !== '';
}

interface PollerDeps {
  backendFetch: BackendFetch;
  /** Null withdraws the announcement. */
  onCurrentChanged(announcement: Announcement | null): void;
}

/** Holds the backend's current announcement until the user has acknowledged it. */
export class AnnouncementPoller {
  private timer: NodeJS.Timeout | undefined;
  private intervalMs = POLL_INTERVAL_MS;
  private active = false;
  /**
   * Also tells the newest poll from one that a stop has left behind.
   */
  private inFlight: Promise<void> | undefined;
  private current: Announcement | null = null;

  constructor(private readonly deps: PollerDeps) {}

  start(): void {
    if (this.active) return;
    this.active = true;
    mainLog.info('[Announcements] Poller started');
    this.kick();
  }

  stop(): void {
    this.active = false;
    clearTimeout(this.timer);
    this.intervalMs = POLL_INTERVAL_MS;
    // The request itself is not cancelled. Forgetting it keeps its end from setting a timer, and
    // lets a new start poll at once.
    this.inFlight = undefined;
  }

  kick(): void {
    if (!this.active || this.inFlight) return;
    const poll = this.poll()
      .catch((error) => mainLog.warn(`[Announcements] Poll error (non-fatal): ${toErrorMessage(error)}`))
      .finally(() => {
        // A poll from before a stop must not clear the mark of a newer one or set a second timer.
        if (this.inFlight !== poll) return;
        this.inFlight = undefined;
        // A kick from outside can run while a timer is pending. Without this, both would go on
        // polling.
        clearTimeout(this.timer);
        this.timer = setTimeout(() => this.kick(), this.intervalMs).unref();
      });
    this.inFlight = poll;
  }

  getCurrent(): Announcement | null {
    if (this.current && this.current.id === readLastAckedId()) this.current = null;
    return this.current;
  }

  acknowledge(id: string): void {
    // Written first: if this throws, the announcement stays current. Only the latest id is kept.
    atomicWriteJsonSync(statePath(), { lastAckedId: id }, { createParents: true, trailingNewline: false });
    if (this.current?.id === id) this.current = null;
  }

  private async request(): Promise<Response> {
    try {
      const response = await this.deps.backendFetch(
        buildUrl('/api/v1/announcements/current', {}, { lastAckedId: readLastAckedId() }),
      );
      // A 404 counts as an answer: it does not lengthen the wait, and leaves the current
      // announcement as it is.
      if (!response.ok && response.status !== 404) throw new Error(`HTTP ${response.status}`);
      return response;
    } catch (error) {
      this.intervalMs = Math.min(this.intervalMs * 2, MAX_POLL_INTERVAL_MS);
      throw error;
    }
  }

  private async poll(): Promise<void> {
    const response = await this.request();
    const body: unknown = response.ok && response.status !== 204 ? await response.json() : undefined;
    // Reached only once the body has been parsed, so broken JSON leaves the wait unchanged.
    this.intervalMs = POLL_INTERVAL_MS;
    if (response.status === 204 && this.current) return this.publish(null);
    const payload = isRecord(body) && body.ok === true ? body.data : undefined;
    if (!isAnnouncement(payload) || payload.id === readLastAckedId()) return;
    // Compares the whole content, so an announcement that keeps its id but changes its text is
    // published again.
    if (JSON.stringify(payload) === JSON.stringify(this.current)) return;
    mainLog.info(`[Announcements] New unacked announcement: ${payload.id}`);
    this.publish(payload);
  }

  private publish(announcement: Announcement | null): void {
    this.current = announcement;
    this.deps.onCurrentChanged(announcement);
  }
}
