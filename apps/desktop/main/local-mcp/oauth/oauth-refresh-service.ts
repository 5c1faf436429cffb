import { isCustomMcpOAuthCredentialRefreshDue } from '@ostral/shared/local-mcp/credentials/oauth-tokens';
import type { Logger } from '@ostral/shared/logging/logger';
import type { LocalMcpCredentialService } from '../credentials/credential-service';
import type { CustomMcpOAuthCredentialRecord } from '../credentials/credential-store';
import type { ResolveFailure } from '../credentials/resolve-failure';
import type { ServerIdentity } from '../status/check-target';
import type { LocalMcpStatusService } from '../status/status-service';
import { resolveServerContext } from './server-context';

const LOCAL_MCP_OAUTH_REFRESH_SWEEP_INTERVAL_MS = 5 * 60_000;
const LOG_PREFIX = '[local-mcp-oauth-refresh]';

type SweepReason = 'startup' | 'scheduler' | 'focus' | 'manual';

interface Scheduler {
  start(): void;
  stop(): void;
}

interface RefreshServiceDeps {
  credentialService: LocalMcpCredentialService;
  statusService: Pick<LocalMcpStatusService, 'clear' | 'recordCredentialRefreshFailure'>;
  broadcastInvalidation(resource: 'localMcpConfig'): void;
  createScheduler(onTick: () => Promise<void>): Scheduler;
  logger: Pick<Logger, 'debug' | 'info' | 'warn'>;
}

const emptyResult = () => ({
  checked: 0,
  due: 0,
  refreshed: 0,
  terminalFailures: 0,
  transientFailures: 0,
  suppressedRefreshAttempts: 0,
  skippedMissingServerUrl: 0,
});

type LocalMcpOAuthSweepResult = ReturnType<typeof emptyResult>;

interface RefreshReport {
  counter?: keyof LocalMcpOAuthSweepResult;
  toRecord?: ResolveFailure & ServerIdentity;
}

/** Keeps the OAuth tokens of the user's MCP servers fresh, whether or not a session uses them. */
export class LocalMcpOAuthRefreshService {
  private schedulerService: Scheduler | null = null;
  private sweepPromise: Promise<LocalMcpOAuthSweepResult> | null = null;
  private lastSweepAt = 0;

  constructor(private readonly deps: RefreshServiceDeps) {}

  start(): void {
    this.kick('startup');
    this.schedulerService ??= this.deps.createScheduler(async () => {
      if (this.isSweepStale()) await this.sweepDueCredentials('scheduler');
    });
    this.schedulerService.start();
  }

  stop(): void {
    this.schedulerService?.stop();
    this.schedulerService = null;
  }

  kick(reason: SweepReason = 'manual'): void {
    if (reason === 'focus' && !this.isSweepStale()) return;
    this.sweepDueCredentials(reason).catch((error: unknown) =>
      this.deps.logger.warn(`${LOG_PREFIX} sweep failed:`, error),
    );
  }

  /** Joins a sweep that is already running. */
  sweepDueCredentials(reason: SweepReason = 'manual'): Promise<LocalMcpOAuthSweepResult> {
    this.sweepPromise ??= this.runSweep(reason).finally(() => {
      this.sweepPromise = null;
    });
    return this.sweepPromise;
  }

  private isSweepStale(): boolean {
    return Date.now() - this.lastSweepAt >= LOCAL_MCP_OAUTH_REFRESH_SWEEP_INTERVAL_MS;
  }

  private async runSweep(reason: SweepReason): Promise<LocalMcpOAuthSweepResult> {
    const { credentialService, statusService, broadcastInvalidation, logger } = this.deps;
    const startedAt = Date.now();
    this.lastSweepAt = startedAt;
    const result = emptyResult();
    const failures: (ResolveFailure & ServerIdentity)[] = [];
    for (const record of await credentialService.listCustomMcpOAuthCredentials()) {
      result.checked++;
      if (!isCustomMcpOAuthCredentialRefreshDue(record.credential, startedAt)) continue;
      result.due++;
      const { counter, toRecord } = await this.refreshOne(record);
      if (counter) result[counter]++;
      if (toRecord) failures.push(toRecord);
    }

    const changed = result.refreshed + result.terminalFailures > 0;
    if (changed) {
      // In this order, so that the failures survive the clearing and the refetched view shows them.
      statusService.clear();
      for (const failure of failures)
        await statusService.recordCredentialRefreshFailure({ ...failure, observedAt: startedAt });
      broadcastInvalidation('localMcpConfig');
    }
    const notable = changed || result.transientFailures + result.skippedMissingServerUrl > 0;
    if (notable) logger.info(`${LOG_PREFIX} sweep completed`, { reason, ...result });
    return result;
  }

  /** Never throws: one bad credential must not keep the others from being renewed. */
  private async refreshOne(record: CustomMcpOAuthCredentialRecord): Promise<RefreshReport> {
    try {
      const context = resolveServerContext(record);
      if (!context) return { counter: 'skippedMissingServerUrl' };
      const outcome = await this.deps.credentialService.refreshCustomMcpOAuthCredential(
        record,
        context.serverUrl,
      );
      if (outcome.ok) return outcome.refreshed ? { counter: 'refreshed' } : {};
      if (outcome.suppressed) return { counter: 'suppressedRefreshAttempts' };
      if (!outcome.terminal) return { counter: 'transientFailures' };
      return {
        counter: 'terminalFailures',
        toRecord: context.statusTarget && { ...outcome.result, ...context.statusTarget },
      };
    } catch (error) {
      this.deps.logger.warn(`${LOG_PREFIX} could not refresh ${record.target.serverKey}:`, error);
      return { counter: 'transientFailures' };
    }
  }
}
