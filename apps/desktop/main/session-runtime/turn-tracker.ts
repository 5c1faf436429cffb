/*
 * Collects what happens in one turn from the agent's events and sends it to analytics. Tool starts
 * fill maps keyed by tool use and by app, and tool results settle the error flag and any skill
 * call still waiting. The getters derive their figures from those maps when the turn completes.
 * Both endings go through complete, after which report drops whatever comes, so each turn needs a
 * tracker of its own.
 */
import type { AgentEvent, AgentEventOf } from '@ostral/core/agent/agent-event';
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import { incrementUserCounters, track } from '../analytics/analytics';
import { classifyErrorCategory, classifyIntent, classifyToolKind } from '../analytics/classifiers';

interface TurnTrackerConfig {
  sessionId: string;
  workspaceId: string;
  /** By server key, the providers of this turn's managed servers. */
  sourceSlugToProvider: Readonly<Record<string, string>>;
  model: string | null;
  monotonic(): number;
}

interface TurnUsage {
  inputTokens: number;
  outputTokens?: number;
  cacheReadTokens?: number;
  cacheCreationTokens?: number;
}

/** Gathers the analytics figures of one turn, and reports the turn once: as completed or as failed. */
export class TurnTracker {
  private readonly startedAt: number;
  /**
   * Keyed by tool use id, so a call that starts twice counts once.
   */
  private readonly toolNamesByUseId = new Map<string, string>();
  /**
   * Maps a server's slug to its provider. Servers that sourceSlugToProvider does not know are left
   * out.
   */
  private readonly providersByApp = new Map<string, string>();
  /** By tool use, the skill calls whose input has not arrived yet. */
  private readonly unreportedSkillCalls = new Map<string, string>();
  private toolFailed = false;
  private completed = false;

  constructor(private readonly config: TurnTrackerConfig) {
    this.startedAt = config.monotonic();
  }

  get toolCallCount(): number {
    return this.toolNamesByUseId.size;
  }

  get hadToolError(): boolean {
    return this.toolFailed;
  }

  get toolKinds(): Record<string, number> {
    const counts: Record<string, number> = {};
    for (const kind of this.toolNames.map(classifyToolKind)) counts[kind] = (counts[kind] ?? 0) + 1;
    return counts;
  }

  get sourceProvidersUsed(): string[] {
    // Two apps can share a provider: if gmail and gmail-2 both belong to google, this gives
    // ['google'], while the completed event still lists both apps.
    return [...new Set(this.providersByApp.values())];
  }

  get intentCategory(): string {
    return classifyIntent(this.toolNames);
  }

  get hadPlan(): boolean {
    return this.toolNames.includes('SubmitPlan');
  }

  handleEvent(event: AgentEvent): void {
    if (event.type === 'tool_start') this.handleToolStart(event);
    if (event.type !== 'tool_result') return;
    // Once a tool has failed, a later success does not clear the flag.
    this.toolFailed ||= event.isError;
    // The last chance to report a skill whose start brought no input. If the result has none
    // either, the tool's name is sent as the slug.
    this.reportSkill(event.toolUseId, event.input);
  }

  emitTurnCompleted(usage: TurnUsage | undefined, producedFinalAssistant: boolean): void {
    // Needed for the user counters below: report would drop a second event by itself, but the
    // counters would be raised again.
    if (this.completed) return;
    // Missing usage counts as 0. The cache figures are sent separately and stay out of the total,
    // so 3 input and 4 output tokens make 7 whatever was cached.
    const { inputTokens = 0, outputTokens = 0, cacheReadTokens = 0, cacheCreationTokens = 0 } = usage ?? {};
    this.complete('desktop_chat_turn_completed', {
      model_id: this.config.model ?? 'default',
      duration_ms: Math.max(0, this.config.monotonic() - this.startedAt),
      input_tokens: inputTokens,
      output_tokens: outputTokens,
      total_tokens: inputTokens + outputTokens,
      cache_read_tokens: cacheReadTokens,
      cache_creation_tokens: cacheCreationTokens,
      tool_call_count: this.toolCallCount,
      tool_kinds: this.toolKinds,
      had_tool_error: this.hadToolError,
      produced_final_assistant: producedFinalAssistant,
      intent_category: this.intentCategory,
      source_providers_used: this.sourceProvidersUsed,
      source_apps_used: [...this.providersByApp.keys()],
      had_plan: this.hadPlan,
    });
    incrementUserCounters({
      total_turns: 1,
      total_tool_calls: this.toolCallCount,
      total_input_tokens: inputTokens,
      total_output_tokens: outputTokens,
    });
  }

  /**
   * Needs no guard, because complete sends nothing for a turn already reported. A RangeError is
   * sent as 'RangeError', and a thrown value that is not an Error as 'unknown'.
   */
  failTurn(error: unknown, isAuthRetry: boolean): void {
    this.complete('desktop_chat_turn_failed', {
      error_code: error instanceof Error ? error.name : 'unknown',
      is_auth_retry: isAuthRetry,
      error_category: error instanceof Error ? classifyErrorCategory(error) : 'unknown',
    });
  }

  private get toolNames(): string[] {
    return [...this.toolNamesByUseId.values()];
  }

  /** A streamed call starts twice: first without its input, then with it. */
  private handleToolStart({ toolUseId, toolName, input }: AgentEventOf<'tool_start'>): void {
    // Only the first start of a call records its name, app and skill state. A repeated one goes
    // straight to the input check below.
    if (!this.toolNamesByUseId.has(toolUseId)) {
      this.toolNamesByUseId.set(toolUseId, toolName);
      const app = parseQualifiedToolName(toolName)?.serverSlug;
      const provider = app && this.config.sourceSlugToProvider[app];
      if (app && provider) this.providersByApp.set(app, provider);
      if (classifyToolKind(toolName) === 'skill') this.unreportedSkillCalls.set(toolUseId, toolName);
    }
    // An empty input may still be followed by the real one. Reporting now would use up the call's
    // single report without the skill's name.
    if (Object.keys(input).length > 0) this.reportSkill(toolUseId, input);
  }

  private reportSkill(toolUseId: string, input: Record<string, unknown> = {}): void {
    const toolName = this.unreportedSkillCalls.get(toolUseId);
    // The result of delete tells whether the call was still waiting, so repeated reports and tools
    // that are not skills end here.
    if (!this.unreportedSkillCalls.delete(toolUseId)) return;
    this.report('desktop_skill_invoked', {
      skill_slug: typeof input.skill === 'string' ? input.skill : toolName,
    });
  }

  private complete(
    event: 'desktop_chat_turn_completed' | 'desktop_chat_turn_failed',
    properties: Record<string, unknown>,
  ): void {
    // The order matters: with the flag set first, report would drop the very event that ends the
    // turn.
    this.report(event, properties);
    this.completed = true;
  }

  private report(event: string, properties: Record<string, unknown>): void {
    if (this.completed) return;
    const { sessionId, workspaceId } = this.config;
    track(event, { session_id: sessionId, workspace_id: workspaceId, ...properties });
  }
}
