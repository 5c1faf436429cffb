/*
 * Takes a public GitHub repository to a configured MCP server in two calls. The first, preview,
 * pins the commit, has the planner draft a plan, records it and returns it for review. The second,
 * apply, finds that record by its id, checks that the config file and the plan are still those of
 * the review, then installs, repairs and enables. The registry on disk carries the plan from one
 * call to the other, and a set in memory keeps two approvals out of one checkout.
 */
import type {
  TrustedGithubApproval,
  TrustedGithubInstallResult,
  TrustedGithubInstallReview,
  TrustedGithubPlannerEvent,
  TrustedGithubPlannerStreamEvent,
  TrustedGithubReviewRequest,
} from '@ostral/core/local-mcp/github-install';
import type {
  PlanDraft,
  TrustedGithubInstallPlan,
  TrustedGithubRepo,
} from '@ostral/core/local-mcp/install-plan';
import { generateMcpServerKey } from '@ostral/core/local-mcp/server-key';
import { fingerprintTarget } from '@ostral/shared/local-mcp/config/guarded-write';
import {
  mutateRegistry,
  readRegistry,
  registryPathForTarget,
  type TrustedGithubInstallRecord,
} from '@ostral/shared/local-mcp/install-registry';
import { classifyMcpRisks } from '@ostral/shared/local-mcp/review/risk-facts';
import { redactMcpConfig } from '@ostral/shared/local-mcp/secrets/redact-config';
import { type OpenTarget, openTarget } from '../changes/open-target';
import type { CredentialWriter } from '../changes/reviewed-patch';
import { configPathOf, findLocalMcpWorkspace, takenServerKeys, WORKSPACE_NOT_FOUND } from '../workspace';
import { enableInstall } from './enable-install';
import {
  createTrustedGithubInstallId,
  type InstallFailure,
  markFailure,
  missingInputFailure,
  recordFromPlan,
} from './install-record';
import { installWithRepairs } from './install-with-repairs';
import { buildLauncherConfig, fingerprintReview, type LauncherRuntime } from './launcher-config';
import { parseTrustedGithubRepoInput, pinPublicGithubRepo, type UnpinnedRepo } from './pin-repo';
import { finalizePlan } from './planner/plan-validation';
import type { TrustedGithubPlanner } from './planner/planner';

/**
 * These sentences promise what enableInstall and installWithRepairs do, so a change there to the
 * order of steps or the number of repairs has to be made here too.
 */
const NOTICES = [
  'Token and config values are stored by Ostral credentials and are not sent to Claude.',
  'Ostral enables mcp.json only after the staged MCP command passes a health check.',
  'If a step fails, Claude corrects the plan, twice at most. The corrected steps run without another review.',
];

interface InstallServiceDeps extends CredentialWriter {
  planner: TrustedGithubPlanner;
  runtime: LauncherRuntime;
  onPlannerStream(event: TrustedGithubPlannerStreamEvent): void;
  /**
   * Defaults to pinPublicGithubRepo. Passing another lets a repository be pinned from somewhere
   * else, such as a local folder.
   */
  pinRepo?(repo: UnpinnedRepo): Promise<TrustedGithubRepo>;
}

/**
 * Turns " My Notes! " into "-my-notes-" and then "my-notes". A name with no usable character
 * leaves nothing, and the repository's name takes its place. The result is only a suggestion,
 * which generateMcpServerKey adapts to the keys already taken.
 */
function sanitizeServerKeyHint({ serverKeyHint, displayName }: PlanDraft, repo: TrustedGithubRepo): string {
  const hint = (serverKeyHint ?? displayName).toLowerCase().replace(/[^a-z0-9_.-]+/g, '-');
  return hint.replace(/^-+|-+$/g, '').slice(0, 60) || repo.name;
}

const failed = (message: string): InstallFailure => ({ state: 'failed', message });

/** Adds a stdio MCP server from one public GitHub repository: a review of a pinned plan, then its approval. */
export class TrustedGithubMcpInstallService {
  /** The checkouts that an approval is working in. */
  private readonly busyCheckouts = new Set<string>();

  constructor(private readonly deps: InstallServiceDeps) {}

  /** Clones nothing and leaves "mcp.json" alone. Throws the sentence to show. */
  async preview(request: TrustedGithubReviewRequest): Promise<TrustedGithubInstallReview> {
    const { planner, runtime, pinRepo = pinPublicGithubRepo } = this.deps;
    // Opened first, so that an unusable config target ends the preview before the repository is
    // resolved or the planner is asked.
    const opened = await openTarget(request);
    if (!opened.ok) throw new Error(opened.message);

    this.emitPlannerStream(request, {
      kind: 'status',
      text: `Resolving ${request.repo} to an exact commit.`,
    });
    const repo = await pinRepo(parseTrustedGithubRepoInput(request.repo));
    // From here on the events carry the repository and its commit, which were not yet known for
    // the status sent above.
    const emit = (event: TrustedGithubPlannerEvent) => this.emitPlannerStream(request, event, repo);
    emit({ kind: 'status', text: `Pinned ${repo.fullName}@${repo.commitSha.slice(0, 12)}.` });
    // The plan is saved before it is shown, because the approval is checked against the stored
    // plan and not against one it brings along.
    const plan = await this.recordPlan(await planner.createPlan(repo, emit), repo, opened);

    const entry = buildLauncherConfig(plan, opened, runtime);
    // The two fingerprints come back with the approval, and install computes both again to notice
    // a changed file or a changed plan.
    return {
      sourceKind: 'trusted_github',
      workspaceId: opened.workspace.id,
      target: opened.target,
      targetFingerprint: fingerprintTarget(opened.read),
      reviewFingerprint: fingerprintReview(plan, opened, entry),
      operation: 'add',
      key: plan.serverKey,
      diff: 'Config is written only after staged install and health check pass.',
      hasChanges: true,
      hasVisibleChanges: true,
      riskFacts: classifyMcpRisks(entry, 'community'),
      redactedConfig: redactMcpConfig(entry),
      installId: plan.installId,
      state: 'needs_approval',
      plan,
      notices: NOTICES,
    };
  }

  /** Throws only when the file system or the credential store fails. A failure writes no entry and stores nothing. */
  async apply(approval: TrustedGithubApproval): Promise<TrustedGithubInstallResult> {
    const { installId, targetScope } = approval;
    // Builds an answer without touching the record, unlike a failure of the install itself, which
    // is marked further down.
    const refuse = (message: string) => ({ installId, ...failed(message) });
    const workspace = findLocalMcpWorkspace(approval.workspaceId);
    if (!workspace) return refuse(WORKSPACE_NOT_FOUND.message);
    const record = readRegistry(registryPathForTarget(configPathOf(workspace, targetScope).path)).get(
      installId,
    );
    // A missing record gives undefined here, which differs from the workspace's id, so this also
    // covers an unknown install.
    if (record?.workspaceId !== workspace.id || record.scope !== targetScope)
      return refuse('GitHub MCP install review was not found.');
    // Neither of these is recorded: the launcher refuses a failed record, which would stop a working server.
    if (record.state === 'enabled') return refuse('This GitHub MCP is already installed.');
    if (this.busyCheckouts.has(record.checkoutDir))
      return refuse('This GitHub MCP is already being installed.');

    // Nothing is awaited between the check above and this line, so of two approvals sent together
    // the second finds the checkout busy.
    this.busyCheckouts.add(record.checkoutDir);
    try {
      const outcome = await this.install(record, approval);
      // Success has already been marked by enableInstall, so only failures are recorded here.
      if (outcome.state !== 'enabled') await markFailure(record, outcome);
      return { installId, ...outcome };
    } finally {
      // Also runs when the install throws. Otherwise the checkout would stay busy for as long as
      // this service exists.
      this.busyCheckouts.delete(record.checkoutDir);
    }
  }

  private emitPlannerStream(
    { plannerStreamToken: token, workspaceId }: TrustedGithubReviewRequest,
    event: TrustedGithubPlannerEvent,
    pinned?: TrustedGithubRepo,
  ): void {
    // Without a token the request gets no events, and the rest of the preview runs the same.
    if (!token) return;
    const repo = pinned && { repo: { fullName: pinned.fullName, commitSha: pinned.commitSha } };
    this.deps.onPlannerStream({ token, workspaceId, createdAt: Date.now(), ...repo, ...event });
  }

  private recordPlan(draft: PlanDraft, repo: TrustedGithubRepo, opened: OpenTarget) {
    // Keys already used in the workspace are avoided, so a second server called notes becomes
    // notes-1.
    const serverKey = generateMcpServerKey(
      sanitizeServerKeyHint(draft, repo),
      takenServerKeys(opened.workspace),
    );
    // The id is chosen and the record stored within one mutation, so the id is tested against the
    // same registry that it is written to.
    return mutateRegistry(registryPathForTarget(opened.target.path), (installs) => {
      // Only an enabled install or one in progress keeps its id to itself. Any other record of the
      // same commit is replaced, and an older review is from then on compared with the new plan.
      const installId = createTrustedGithubInstallId(repo, (id) => {
        const record = installs.get(id);
        return (
          record !== undefined && (record.state === 'enabled' || this.busyCheckouts.has(record.checkoutDir))
        );
      });
      const plan = finalizePlan(draft, { installId, serverKey, repo, createdAt: Date.now() });
      installs.set(installId, recordFromPlan(plan, opened));
      return plan;
    });
  }

  private async install(record: TrustedGithubInstallRecord, approval: TrustedGithubApproval) {
    const { planner, runtime, credentialService } = this.deps;
    const opened = await openTarget(approval);
    if (!opened.ok) return failed(opened.message);
    // The file has just been read again, so this catches edits made between the review and the
    // approval.
    if (fingerprintTarget(opened.read) !== approval.targetFingerprint)
      return failed('MCP config changed while you were reviewing it. Refresh and review again.');
    // After a repair, plan holds the corrected version and reviewedPlan the one that the user saw.
    // Preferring the latter lets the same review be approved again after a failed install.
    const reviewedPlan = record.reviewedPlan ?? record.plan;
    const entryFor = (plan: TrustedGithubInstallPlan) => buildLauncherConfig(plan, opened, runtime);
    if (fingerprintReview(reviewedPlan, opened, entryFor(reviewedPlan)) !== approval.reviewFingerprint)
      return failed('GitHub MCP install review no longer matches the approved plan.');

    // The approval names its values by input id, while commands and the server need them by
    // variable name. A Map also keeps an id from matching an inherited property of the object.
    const typed = new Map(Object.entries(approval.inputs));
    const inputEnv: Record<string, string> = {};
    for (const input of reviewedPlan.requiredInputs) {
      // A value made only of spaces counts as missing, and the first missing one ends the install
      // before anything runs.
      const value = typed.get(input.id)?.trim();
      if (!value) return missingInputFailure(input, '.');
      inputEnv[input.envName] = value;
    }

    const outcome = await installWithRepairs({ record, reviewedPlan, inputEnv, planner, entryFor });
    if (outcome.state !== 'healthy') return outcome;
    // Built from the plan that proved healthy, which after a repair is no longer the reviewed one.
    const entry = entryFor(outcome.plan);
    return enableInstall({ ...outcome, record, opened, entry, inputEnv, credentialService });
  }
}
