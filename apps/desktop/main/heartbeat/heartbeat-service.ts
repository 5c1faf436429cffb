/*
 * Keeps one settings store, one run queue and one ticker for the unattended check-ins, and hands
 * most public calls to functions that receive the shared context. That context holds the same
 * store the tick reads, so what an activation, a reset or an adopted write changes there is what
 * the next tick sees. Construction only wires and registers; nothing is fetched or scheduled until
 * start. From then on each tick passes the store and the queue to the minute logic, while setUser
 * swaps whose settings the store holds.
 */
import { HEARTBEAT_SESSION_LABEL } from '@ostral/core/heartbeat/heartbeat-session';
import type { HeartbeatSettings, SpriteCorner } from '@ostral/core/heartbeat/heartbeat-settings';
import type { HeartbeatState } from '@ostral/core/heartbeat/heartbeat-state';
import { mainLog } from '@ostral/shared/logging/logger';
import { SchedulerService } from '@ostral/shared/scheduler/scheduler-service';
import { recordEventSpan } from '../telemetry/event-span';
import { HeartbeatRunQueue } from './runs/run-queue';
import { runHeartbeatForWorkspace } from './runs/run-workspace';
import { runMinuteTick } from './schedule/minute-tick';
import { followSettingsTransitions } from './schedule/settings-transition';
import type { HeartbeatDeps, HeartbeatServiceContext } from './service-context';
import {
  activateHeartbeatForConnectedIntegration,
  reconcileActivationForWorkspace,
} from './settings/activation';
import { adoptWrite } from './settings/adopt-write';
import { persistCornerPreference } from './settings/corner-preference';
import { migrateHeartbeatSettingsToBackendIfNeeded } from './settings/legacy-migration';
import { resetHeartbeatSettings } from './settings/reset';
import { HeartbeatSettingsStore, type SettingsListener } from './settings/settings-store';

/**
 * Counted in sessions, not runs: each attempt creates a session of its own, so a run that is tried
 * twice takes two of these places.
 */
const HEARTBEAT_SESSION_RETENTION_COUNT = 8;

/** The agent's unattended check-in of each workspace that has it on. A facade: operations are documented where they live. */
export class HeartbeatService {
  private readonly context: HeartbeatServiceContext;
  private readonly settings: HeartbeatSettingsStore;
  private readonly queue: HeartbeatRunQueue;
  /**
   * Built before the constructor body has set the store and the queue, so the arrow must read them
   * only when it fires. It calls tick without an argument, which makes each firing take the
   * current time.
   */
  private readonly ticker = new SchedulerService(() => this.tick());
  /** Null while nobody is signed in. */
  private userEmail: string | null = null;

  constructor(deps: HeartbeatDeps) {
    this.settings = new HeartbeatSettingsStore(deps.backendFetch);
    // The store is put in after the spread, so every function given this context works on the one
    // instance that this class holds.
    this.context = { ...deps, settings: this.settings };
    this.queue = new HeartbeatRunQueue(this.context, (workspace, trigger) =>
      runHeartbeatForWorkspace(this.context, workspace, trigger),
    );
    // Has to follow the creation of both the store and the queue. The function that add returns is
    // not kept, so this listener stays for as long as the store does.
    this.settings.transitions.add(followSettingsTransitions(this.settings, this.queue));

    deps.sessionJanitor?.registerRuleProvider('heartbeat', () => [
      { source: 'heartbeat', label: HEARTBEAT_SESSION_LABEL, keepLatest: HEARTBEAT_SESSION_RETENTION_COUNT },
    ]);
    // Activity of every session arrives here, so the label decides which of it becomes a heartbeat
    // span.
    deps.sessionManager.events.addSessionActivityListener(({ kind, label, sessionId, workspaceId }) => {
      if (label === HEARTBEAT_SESSION_LABEL)
        recordEventSpan(`heartbeat.${kind}`, { 'session.id': sessionId, 'workspace.id': workspaceId });
    });
  }

  get state(): HeartbeatState {
    return this.queue.state;
  }

  start(userEmail: string | null): void {
    mainLog.info('HeartbeatService: starting scheduler');
    this.userEmail = userEmail;
    // Not awaited, so the ticker starts at once. A tick that comes before the settings are there
    // fetches them itself.
    if (userEmail !== null) void this.loadSettings();
    this.ticker.start();
  }

  /** Runs that have begun or are queued are left alone. */
  stop(): void {
    mainLog.info('HeartbeatService: stopping scheduler');
    this.ticker.stop();
  }

  /** The settings are one user's: they must not keep running after a sign-out, nor outrank the next user's. */
  setUser(userEmail: string | null): void {
    // Repeating the current user must return early, or the cached settings would be dropped and
    // fetched again for nothing.
    if (userEmail === this.userEmail) return;
    this.userEmail = userEmail;
    this.settings.forget();
    // Only a refresh: the migration of legacy settings is tried from start alone.
    if (userEmail !== null) void this.settings.refresh();
  }

  async tick(now = new Date()): Promise<void> {
    // The application may have started without a network.
    if (!this.settings.current && this.userEmail !== null) await this.settings.refresh();
    // Reached even when there are still no settings, so the minute logic has to cope with an empty
    // store.
    await runMinuteTick(this.settings, this.queue, now);
  }

  /** Workspaces that are not on are left out. */
  requestImmediateHeartbeatRun(workspaceIds: readonly string[]): Promise<void> {
    return this.queue.runImmediately(workspaceIds);
  }

  getCachedSettings(): HeartbeatSettings | null {
    return this.settings.current;
  }

  /** For a record that was read. An older one than the cached is ignored. */
  setCachedSettings(settings: HeartbeatSettings): void {
    this.settings.offer(settings);
  }

  /** For a record that this machine has just stored. */
  onSettingsUpdated(stored: HeartbeatSettings): void {
    adoptWrite(this.context, stored);
  }

  registerCachedSettingsListener(listener: SettingsListener): () => void {
    return this.settings.replacements.add(listener);
  }

  activateHeartbeatForConnectedIntegration(workspaceId: string, integrationId: string): Promise<boolean> {
    // The bare name is the imported function, not this method, so the call does not recurse.
    return activateHeartbeatForConnectedIntegration(this.context, workspaceId, integrationId);
  }

  reconcileActivationForWorkspace(workspaceId: string): Promise<boolean> {
    return reconcileActivationForWorkspace(this.context, workspaceId);
  }

  reset(): Promise<void> {
    return resetHeartbeatSettings(this.context);
  }

  persistCornerPreference(bundleId: string, corner: SpriteCorner): Promise<void> {
    return persistCornerPreference(this.context, bundleId, corner);
  }

  private async loadSettings(): Promise<void> {
    // A failed migration is logged and leaves no result, so the refresh below still runs and no
    // invalidation is sent.
    const migration = await migrateHeartbeatSettingsToBackendIfNeeded(this.context.backendFetch).catch(
      (error) => mainLog.warn('HeartbeatService: legacy settings migration failed', error),
    );
    // Comes after the migration so that a record it has just uploaded is the one read back.
    await this.settings.refresh();
    if (migration?.uploaded) this.context.broadcastInvalidation('heartbeatSettings');
  }
}
