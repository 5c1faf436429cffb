/*
 * Keeps this process's copy of the heartbeat record and tells listeners about changes. Records
 * from reads and from writes enter through `offer`, which drops a stale one, stores any other and
 * then notifies `replacements`. The store does not notify `transitions` itself: `adoptWrite` does
 * so after a local write. The copy is null until a first record is accepted, and again after
 * `forget`.
 */
import {
  type HeartbeatSettings,
  shouldReplaceCachedHeartbeatSettings,
} from '@ostral/core/heartbeat/heartbeat-settings';
import {
  type ResolvedHeartbeatSettings,
  resolveHeartbeatSettings,
} from '@ostral/core/heartbeat/resolve-settings';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { getTasksAlphaEnabled } from '@ostral/shared/config/feature-gates';
import { mainLog } from '@ostral/shared/logging/logger';
import { getHeartbeatSettings } from './settings-api';

export type SettingsListener = (previous: HeartbeatSettings | null, next: HeartbeatSettings) => void;

class Listeners {
  private readonly listeners = new Set<SettingsListener>();

  constructor(private readonly name: string) {}

  /**
   * Returns the function that removes the listener. The same function added twice is held once, so
   * the first removal ends it for both.
   */
  add(listener: SettingsListener): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  notify(...change: Parameters<SettingsListener>): void {
    for (const listener of this.listeners) {
      // A listener that throws must not keep the others from being told, nor make `offer` fail for
      // its caller.
      try {
        listener(...change);
      } catch (error) {
        mainLog.warn(`HeartbeatService: ${this.name} listener threw`, error);
      }
    }
  }
}

/** The newest copy of the backend's record that this process has seen. There is none on disk. */
export class HeartbeatSettingsStore {
  /** Told of every copy that is accepted. */
  readonly replacements = new Listeners('cached settings');
  /** Told only of this machine's own writes. */
  readonly transitions = new Listeners('settings');
  private cached: HeartbeatSettings | null = null;

  constructor(private readonly backendFetch: BackendFetch) {}

  get current(): HeartbeatSettings | null {
    return this.cached;
  }

  offer(settings: HeartbeatSettings): void {
    const previous = this.cached;
    // Replies can arrive out of order: a slow GET may finish after a later PUT, and its older
    // record must not displace the newer one.
    if (!shouldReplaceCachedHeartbeatSettings(previous, settings)) {
      mainLog.info('HeartbeatService: ignored stale heartbeat settings cache update', {
        cachedUpdatedAt: previous?.updatedAt ?? null,
        incomingUpdatedAt: settings.updatedAt ?? null,
      });
      return;
    }
    // Stored before the listeners are told, so that one that reads `current` already gets the new
    // record.
    this.cached = settings;
    this.replacements.notify(previous, settings);
  }

  /**
   * No listener is told of this. The next offered record is compared with null.
   */
  forget(): void {
    this.cached = null;
  }

  /** Never rejects: a failure leaves the copy as it was. */
  async refresh(): Promise<void> {
    try {
      const reply = await getHeartbeatSettings(this.backendFetch);
      if (reply.kind === 'ok') this.offer(reply.settings);
      else if (reply.kind === 'http_error')
        mainLog.warn(`HeartbeatService: backend settings fetch returned ${reply.status}`);
      else mainLog.warn('HeartbeatService: backend settings fetch returned error envelope', reply.error);
    } catch (error) {
      mainLog.warn('HeartbeatService: failed to fetch heartbeat settings', error);
    }
  }

  /** Those that are on, and that this machine has to run. */
  getEnabledWorkspaceIds(): string[] {
    // If a and b are on and the backend routes b, the answer is only a. Without a copy it is
    // empty.
    const routed = this.cached?.backendRoutedWorkspaceIds ?? [];
    return this.cached?.workspaceIds.filter((id) => !routed.includes(id)) ?? [];
  }

  /**
   * Null as long as there is no copy. The variant is chosen at each call and is not part of the
   * cached record.
   */
  resolveForWorkspace(workspaceId: string): ResolvedHeartbeatSettings | null {
    const variant = getTasksAlphaEnabled() ? 'tasks' : 'default';
    return this.cached && resolveHeartbeatSettings(this.cached, workspaceId, this.cached.defaults, variant);
  }
}
