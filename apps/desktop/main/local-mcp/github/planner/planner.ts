/*
 * Asks Claude for an install plan, or for a repaired one, and returns it as a validated draft.
 * Both requests differ only in their prompt and share one loop over a fixed list of model
 * configurations. Each pass runs the engine, pulls JSON out of the reply and validates it. The
 * first valid draft ends the loop, and a rate limit moves it on. Any other failure, including an
 * invalid plan, goes straight to the caller.
 */
import type { PlanDraft, TrustedGithubRepo } from '@ostral/core/local-mcp/install-plan';
import { getModelIdByShortName } from '@ostral/core/models/model-registry';
import { type ClaudeRuntime, createRealClaudeRuntime } from '@ostral/shared/agent/claude-runtime';
import type { SdkRuntimeConfig } from '@ostral/shared/agent/launch/default-options';
import { parseHaikuJson } from '@ostral/shared/llm/parse-haiku-json';
import { validatePlanDraft } from './plan-validation';
import type { TrustedGithubPlannerCredentials } from './planner-credentials';
import {
  callClaudeRuntimeTrustedGithubPlanner,
  type EmitPlannerEvent,
  TrustedGithubPlannerRateLimitError,
} from './planner-run';
import { buildPlanPrompt, buildRepairPrompt, type RepairRequest } from './prompts';

const PLAN_TIMEOUT_MS = 180_000;
const OPUS_PLANNER_MODEL = getModelIdByShortName('Opus');
const SONNET_PLANNER_MODEL = getModelIdByShortName('Sonnet');

interface TrustedGithubPlannerModelAttempt {
  model: string;
  effort: 'max' | 'xhigh' | 'high';
  /**
   * Absent on the first configuration, which replaces nothing. Its presence is what makes the loop
   * add a warning to the draft.
   */
  fallbackWarning?: string;
}

const fallback = (limited: string, used: string) =>
  `${limited} rate-limited for this connection, so Ostral generated this plan with ${used}. Review the commands carefully before approving.`;

/**
 * Tried from top to bottom. Each warning names what was limited before it, so a change of order
 * has to change the texts as well.
 */
const trustedGithubPlannerModelAttempts: TrustedGithubPlannerModelAttempt[] = [
  { model: OPUS_PLANNER_MODEL, effort: 'max' },
  {
    model: OPUS_PLANNER_MODEL,
    effort: 'xhigh',
    fallbackWarning: fallback('Opus max planning was', 'Opus xhigh'),
  },
  {
    model: OPUS_PLANNER_MODEL,
    effort: 'high',
    fallbackWarning: fallback('Opus max and xhigh planning were', 'Opus high'),
  },
  {
    model: SONNET_PLANNER_MODEL,
    effort: 'xhigh',
    fallbackWarning: fallback('Opus planning was', 'Sonnet xhigh'),
  },
];

export interface TrustedGithubPlanner {
  createPlan(repo: TrustedGithubRepo, onStreamEvent?: EmitPlannerEvent): Promise<PlanDraft>;
  repairPlan(request: RepairRequest): Promise<PlanDraft>;
}

interface PlannerDeps {
  resolveCredentials(): Promise<TrustedGithubPlannerCredentials | null>;
  resolveRuntimeConfig(): SdkRuntimeConfig;
  claudeRuntime?: ClaudeRuntime;
  /**
   * In milliseconds and for each attempt, so a plan that falls back can take longer in total.
   */
  planTimeoutMs?: number;
}

/** What the model said before a web search stands in front of its JSON, which need not be fenced. */
function parseReply(reply: string): unknown {
  try {
    return parseHaikuJson(reply);
  } catch (error) {
    const object = /\{\s*".*\}/s.exec(reply)?.[0];
    // With no object to try, the first parser's error is the one to report.
    if (!object) throw error;
    return JSON.parse(object);
  }
}

/** Has Claude write an install plan. It never sees a value that the user typed. */
export class DefaultTrustedGithubPlanner implements TrustedGithubPlanner {
  constructor(private readonly deps: PlannerDeps) {}

  createPlan(repo: TrustedGithubRepo, onStreamEvent?: EmitPlannerEvent): Promise<PlanDraft> {
    return this.callPlanner(buildPlanPrompt(repo), onStreamEvent);
  }

  repairPlan(request: RepairRequest): Promise<PlanDraft> {
    // Passes no listener, so the progress events of a repair go nowhere.
    return this.callPlanner(buildRepairPrompt(request));
  }

  /** Moves on to the next model configuration only after a rate limit. */
  private async callPlanner(prompt: string, onStreamEvent?: EmitPlannerEvent): Promise<PlanDraft> {
    const { claudeRuntime = createRealClaudeRuntime(), planTimeoutMs: timeoutMs = PLAN_TIMEOUT_MS } =
      this.deps;
    // Resolved once, before the loop, so all attempts of this call use the same credentials.
    const credentials = await this.deps.resolveCredentials();
    if (!credentials)
      throw new Error('No Anthropic-compatible LLM connection is available for GitHub MCP planning.');
    const run = {
      prompt,
      credentials,
      claudeRuntime,
      timeoutMs,
      runtimeConfig: this.deps.resolveRuntimeConfig(),
    };

    let rateLimit: TrustedGithubPlannerRateLimitError | undefined;
    for (const [index, { model, effort, fallbackWarning }] of trustedGithubPlannerModelAttempts.entries()) {
      // Adds the configuration to each event, so a listener can tell which attempt it came from.
      // Without a listener it does nothing.
      const emit: EmitPlannerEvent = (event) =>
        onStreamEvent?.({ ...event, attempt: { index, model, effort } });
      emit({ kind: 'prompt', prompt });
      emit({ kind: 'status', text: `Starting Claude planner with ${model} (${effort}).` });
      try {
        const reply = await callClaudeRuntimeTrustedGithubPlanner({ ...run, model, effort, emit });
        const draft = validatePlanDraft(parseReply(reply));
        // Put in after validation and ahead of the model's own warnings, so the user reads it
        // first. The first configuration returns the draft unchanged.
        return fallbackWarning ? { ...draft, warnings: [fallbackWarning, ...draft.warnings] } : draft;
      } catch (error) {
        // Parsing and validation stand inside the same try, so their errors also leave the loop
        // here and are not retried.
        if (!(error instanceof TrustedGithubPlannerRateLimitError)) throw error;
        rateLimit = error;
        // After the last configuration there is nothing left to try, so no retry is announced.
        if (index < trustedGithubPlannerModelAttempts.length - 1)
          emit({
            kind: 'retry',
            text: `${error.message.slice(0, 240)} Retrying with the next planner configuration.`,
          });
      }
    }
    // Reached only when every configuration was rate-limited. The error thrown is that of the last
    // attempt.
    throw rateLimit;
  }
}
