/*
 * Installs a reviewed plan and probes its server, asking the planner for a corrected plan after a
 * failure. Each round saves the plan in the record, runs its steps in the checkout and probes the
 * entry that would be written. The loop ends with a healthy server, a need for sign-in, an input
 * the user was not asked for, a planner error or the last permitted repair. Enabling a healthy
 * install is left to the caller.
 */
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { TrustedGithubInstallPlan } from '@ostral/core/local-mcp/install-plan';
import type { StdioMcpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import type {
  TrustedGithubHealthCheck,
  TrustedGithubInstallRecord,
} from '@ostral/shared/local-mcp/install-registry';
import { probeLocalMcpConfig } from '../status/check-config';
import { type InstallFailure, launchOf, mark, markFailure, missingInputFailure } from './install-record';
import { finalizePlan } from './planner/plan-validation';
import type { TrustedGithubPlanner } from './planner/planner';
import { MAX_REPAIR_ATTEMPTS } from './planner/prompts';
import { redactTrustedGithubMcpInstallLog } from './run-command';
import { checkoutAndRunSteps } from './stage-checkout';

interface Install {
  record: TrustedGithubInstallRecord;
  reviewedPlan: TrustedGithubInstallPlan;
  /** What the user typed, by variable name. */
  inputEnv: Record<string, string>;
  planner: TrustedGithubPlanner;
  entryFor(plan: TrustedGithubInstallPlan): StdioMcpServerConfig;
}

export interface HealthyInstall {
  state: 'healthy';
  plan: TrustedGithubInstallPlan;
  healthCheck: TrustedGithubHealthCheck;
}

/**
 * A failing checkout or step rejects, and the caller turns that into "failed". A server that does
 * not pass its probe is returned as a value. The text is not yet redacted here.
 */
async function stageAndProbe(
  working: TrustedGithubInstallRecord,
  { inputEnv, entryFor }: Install,
): Promise<HealthyInstall | InstallFailure> {
  await checkoutAndRunSteps(working, inputEnv);
  // Through the entry that will be written, with the typed values in place of its references.
  const entry = entryFor(working.plan);
  const { ok, status, toolCount, tools, diagnostic } = await probeLocalMcpConfig(entry, inputEnv);
  if (ok)
    return {
      state: 'healthy',
      plan: working.plan,
      healthCheck: { ok, checkedAt: Date.now(), toolCount, tools },
    };
  // The set drops a detail that merely repeats the message, and the filter drops an absent one.
  return {
    state: status === 'needs_auth' ? 'needs_auth' : 'unhealthy',
    // The detail is the server's own output, without which neither the user nor the planner can tell what is wrong.
    message: [...new Set([diagnostic?.message ?? status, diagnostic?.detail])].filter(Boolean).join('\n'),
  };
}

/** Runs the reviewed plan, and the planner's repairs of it. No failure's text holds a value that the user typed. */
export async function installWithRepairs(install: Install): Promise<HealthyInstall | InstallFailure> {
  const { record, reviewedPlan, inputEnv, planner } = install;
  const redact = (text: string) => redactTrustedGithubMcpInstallLog(text, Object.values(inputEnv));
  const failed = (error: unknown): InstallFailure => ({
    state: 'failed',
    message: redact(toErrorMessage(error)),
  });

  let plan = reviewedPlan;
  // Round 0 runs the reviewed plan and later rounds run repairs, so with two repairs allowed there
  // are at most three runs. The bound is tested inside the loop, after the probe.
  for (let attempt = 0; ; attempt++) {
    // On round 0 the reviewed plan is the current one, so a separate copy left by an earlier
    // approval is cleared. Later rounds keep it, because the plan beside it has changed.
    const working = await mark(record, {
      state: attempt === 0 ? 'installing' : 'repairing',
      plan,
      reviewedPlan: attempt === 0 ? undefined : reviewedPlan,
      repairAttempts: attempt,
      launch: launchOf(plan, record.checkoutDir),
    });
    // Can only apply to a repaired plan, since the service has already collected every input of
    // the reviewed one.
    const missing = plan.requiredInputs.find(({ envName }) => !Object.hasOwn(inputEnv, envName));
    if (missing)
      return missingInputFailure(missing, ' before Ostral can continue the repaired install plan.');

    const outcome = await stageAndProbe(working, install).catch(failed);
    if (outcome.state === 'healthy') return outcome;
    // Thrown errors were redacted on the way in, but a probe's message was not, and the text goes
    // on to the planner, the record and the user.
    const failure = { ...outcome, message: redact(outcome.message) };
    // Sign-in problems are not sent to the planner, since other build steps would not supply a
    // valid credential.
    if (failure.state === 'needs_auth' || attempt === MAX_REPAIR_ATTEMPTS) return failure;
    if (failure.state === 'unhealthy') await markFailure(record, failure);

    try {
      // Repairs are counted from 1, so a failure in round 0 asks for attempt 1.
      const draft = await planner.repairPlan({ plan, attempt: attempt + 1, previousError: failure.message });
      // The id, server key, repository and creation time come from the reviewed plan, so the draft
      // alone does not decide what is being installed.
      plan = finalizePlan(draft, reviewedPlan);
    } catch (error) {
      return failed(error);
    }
  }
}
