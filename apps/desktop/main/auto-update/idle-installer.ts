/*
 * Polls for a moment at which an update the user put off can be installed without disturbing them.
 * Each poll takes a snapshot of the update state and of the signals, decides on it and, if all
 * conditions hold, triggers the install. The schedule survives an install that did not fire, so a
 * later poll tries again. The signals sit behind a replaceable object, and the snapshot reads them
 * through it.
 */
import type { UpdateDownloadState } from '@ostral/contract/update-info';
import type { PowerMonitorFacet } from '@ostral/host/facets/power';
import type { Host } from '@ostral/host/host';
import { mainLog } from '@ostral/shared/logging/logger';
import type { UpdateService } from './update-service';

const MIN_UPTIME_SECONDS = 600;
const MIN_UNFOCUSED_SECONDS = 300;
const POLL_INTERVAL_MS = 30_000;
/**
 * Handed to the power monitor as the number of seconds without input after which it reports the
 * system as idle.
 */
const IDLE_THRESHOLD_SECONDS = 60;

interface IdleInstallInputs {
  scheduled: { version: string } | null;
  downloadState: UpdateDownloadState;
  isUpdating: boolean;
  agentsBusy: boolean;
  systemIdleState: ReturnType<PowerMonitorFacet['getIdleState']>;
  appUptimeSeconds: number;
  ostralUnfocusedSeconds: number;
}

/** Replaceable, so that an end-to-end test needs no idle machine. */
interface IdleSignals {
  getSystemIdleState(): IdleInstallInputs['systemIdleState'];
  hasActiveAgentWork(): boolean;
  getAppUptimeSeconds(): number;
  getOstralUnfocusedSeconds(): number;
  triggerInstall(): Promise<{ fired: boolean; reason?: string }>;
}

/**
 * A locked screen counts at once, while an unlocked one needs 300 seconds without focus: 299 is
 * too few, 300 is enough. Busy agents or an uptime below 600 seconds rule out both.
 */
function isOutOfUse(inputs: IdleInstallInputs): boolean {
  if (inputs.agentsBusy || inputs.appUptimeSeconds < MIN_UPTIME_SECONDS) return false;
  return inputs.systemIdleState === 'locked' || inputs.ostralUnfocusedSeconds >= MIN_UNFOCUSED_SECONDS;
}

/**
 * Kept apart from isOutOfUse because mayQuit asks only whether the user is still away, at a time
 * when the install itself is already under way.
 */
function shouldInstallNow(inputs: IdleInstallInputs): boolean {
  if (!inputs.scheduled || inputs.downloadState !== 'ready' || inputs.isUpdating) return false;
  return isOutOfUse(inputs);
}

const secondsSince = (time: number) => (Date.now() - time) / 1000;

/** Installs the update that the user put off, once they are away and no agent is working. */
export class IdleInstaller {
  private readonly realSignals: IdleSignals;
  private signals: IdleSignals;
  private schedule: { version: string; scheduledAt: number } | null = null;
  /**
   * Starts at construction, so an application that has not been focused yet counts as unfocused
   * from then on.
   */
  private lastBlurAt = Date.now();
  private firing = false;
  private timer: NodeJS.Timeout | undefined;

  constructor(
    host: Pick<Host, 'windows' | 'powerMonitor'>,
    private readonly updates: UpdateService,
    hasActiveAgentWork: () => boolean,
  ) {
    const startedAt = Date.now();
    this.realSignals = {
      getSystemIdleState: () => host.powerMonitor?.getIdleState(IDLE_THRESHOLD_SECONDS) ?? 'unknown',
      hasActiveAgentWork,
      getAppUptimeSeconds: () => secondsSince(startedAt),
      getOstralUnfocusedSeconds: () => (host.windows.getFocused() ? 0 : secondsSince(this.lastBlurAt)),
      // mayQuit takes a new snapshot when asked, so a user who comes back during the install can
      // still stop it. It also sees replaced signals.
      triggerInstall: () =>
        updates.installUpdate({ silent: true, mayQuit: () => isOutOfUse(this.snapshotInputs()) }),
    };
    this.signals = this.realSignals;
    // The user agreed to one version, so a different latest version ends the schedule. Without a
    // schedule the call does nothing.
    updates.on('latestVersionChanged', (previous, next) => {
      if (this.schedule?.version !== next)
        this.cancelIdleInstall(`the latest version went from ${previous} to ${next}`);
    });
  }

  scheduleIdleInstall(version: string): void {
    this.schedule = { version, scheduledAt: Date.now() };
    mainLog.info(`[auto-update] Scheduled an idle install of v${version}`);
  }

  cancelIdleInstall(reason: string): void {
    if (this.schedule)
      mainLog.info(`[auto-update] Cancelled the idle install of v${this.schedule.version}: ${reason}`);
    this.schedule = null;
  }

  getScheduledIdleInstall() {
    // Returns a copy, so a caller cannot change the schedule through it.
    return this.schedule && { ...this.schedule };
  }

  noteWindowBlur(): void {
    this.lastBlurAt = Date.now();
  }

  replaceSignals(replacements: Partial<IdleSignals>): void {
    this.signals = { ...this.signals, ...replacements };
  }

  restoreSignal(name: keyof IdleSignals): void {
    this.replaceSignals({ [name]: this.realSignals[name] });
  }

  start(): void {
    // A second start keeps the running timer instead of adding one, and unref stops the timer from
    // keeping the process alive.
    this.timer ??= setInterval(() => void this.poll(), POLL_INTERVAL_MS).unref();
    mainLog.info(`[auto-update] Idle poller started (every ${POLL_INTERVAL_MS} ms)`);
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  async poll(): Promise<{ decision: boolean; triggered: boolean; inputs: IdleInstallInputs }> {
    const inputs = this.snapshotInputs();
    // An install may outlast the 30 seconds between polls, and firing keeps the next poll from
    // starting another.
    const decision = !this.firing && shouldInstallNow(inputs);
    // The inputs are those the decision was based on, taken before the install ran.
    return { decision, triggered: decision && (await this.install()), inputs };
  }

  private snapshotInputs(): IdleInstallInputs {
    const { signals, updates, schedule } = this;
    return {
      scheduled: schedule && { version: schedule.version },
      downloadState: updates.getUpdateInfo().downloadState,
      isUpdating: updates.isUpdating(),
      agentsBusy: signals.hasActiveAgentWork(),
      systemIdleState: signals.getSystemIdleState(),
      appUptimeSeconds: signals.getAppUptimeSeconds(),
      ostralUnfocusedSeconds: signals.getOstralUnfocusedSeconds(),
    };
  }

  private async install(): Promise<boolean> {
    mainLog.info(`[auto-update] Installing v${this.schedule?.version} while the user is away`);
    this.firing = true;
    try {
      const { fired, reason } = await this.signals.triggerInstall();
      // Dropped only once the install has fired. A refusal or an error leaves it for the next
      // poll.
      if (fired) this.schedule = null;
      else
        mainLog.info(
          `[auto-update] The idle install did not fire (${reason}); preserving schedule for retry`,
        );
      return fired;
    } catch (error) {
      mainLog.error('[auto-update] triggerInstall failed', error);
      return false;
    } finally {
      // Reset on every outcome, as a leftover true would block all later polls.
      this.firing = false;
    }
  }
}
