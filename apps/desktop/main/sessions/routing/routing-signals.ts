/*
 * Turns a session's recent entries, open prompts, background tasks and token usage into signals,
 * and keeps a turn from the router when they weigh too much. `collectTurnRoutingSignals` scans the
 * last entries once, joins their text with the user's message and looks for hints in it.
 * `localRoutingBlockReason` then judges these signals alone and does not go back to the session.
 * The same signals also go into the router's input, so a change in them affects both.
 */
import type { AgentUsage } from '@ostral/core/agent/agent-event';
import { MORPH_ROUTING_POLICY } from '@ostral/core/models/routing-policy';
import { compactWhitespace } from '@ostral/core/text/compact-whitespace';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { isOstralErrorEntry } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { toolResultText } from './router-text';

const { desktop, safety } = MORPH_ROUTING_POLICY;

export type RoutingUsage = Partial<AgentUsage>;

/** What routing knows of a session as its turn starts. */
export interface RoutingTurnContext {
  entries: readonly SessionEntry[];
  sessionSummary?: string;
  progressNext?: string;
  currentStatus?: { message: string };
  pendingUserActionRequests: readonly { type: string }[];
  backgroundTasks: readonly { type: string }[];
  /** The MCP servers that have a tool call open. */
  activeAuthServerCount: number;
  pendingBrowserWait: boolean;
  compactionCount?: number;
  usage?: RoutingUsage;
}

export interface TurnRoutingSignals {
  recentToolNames: string[];
  recentToolErrorCount: number;
  hasBrowserFlow: boolean;
  hasAuthFlow: boolean;
  hasFinancialFlow: boolean;
  hasRecentContextWindowError: boolean;
  activePromptTypes: string[];
  backgroundTaskTypes: string[];
  tokenPressureTokens?: number;
  contextMaxTokens?: number;
  contextPressureRatio?: number;
}

export type LocalRoutingBlockReason =
  'recent_context_window_error' | 'context_pressure' | 'unsafe_turn_context';

/**
 * Only the text is lowered, so hints have to be in lower case. They match inside longer words as
 * well.
 */
function includesAnyHint(text: string, hints: readonly string[]): boolean {
  const lowered = text.toLowerCase();
  return hints.some((hint) => lowered.includes(hint));
}

/**
 * Zero, negative numbers, NaN and infinity become undefined, which lets the callers treat them all
 * as unknown.
 */
function finitePositive(value: number | undefined): number | undefined {
  return value !== undefined && Number.isFinite(value) && value > 0 ? value : undefined;
}

function uniqueStrings(values: readonly string[]): string[] {
  // Keeps the order of first appearance and drops empty strings.
  return [...new Set(values)].filter(Boolean);
}

function estimatePromptPressureTokens(usage: RoutingUsage = {}): number | undefined {
  // Cache reads and writes are added up, but then the largest figure is taken and not the sum,
  // since the figures can cover the same tokens. With 1,000 raw, 200 input, 5,000 read and 500
  // written, the result is 5,500. If no figure is usable, the maximum is 0 and the result
  // undefined.
  const cached = (usage.cacheReadTokens ?? 0) + (usage.cacheCreationTokens ?? 0);
  const figures = [usage.contextInputTokens, usage.rawInputTokens, usage.inputTokens, cached];
  return finitePositive(Math.max(...figures.map((figure) => finitePositive(figure) ?? 0)));
}

function scanEntries(entries: readonly SessionEntry[]) {
  const samples: string[] = [];
  const toolNames: string[] = [];
  let errorCount = 0;
  let hasContextWindowError = false;
  for (const entry of entries) {
    if (isOstralErrorEntry(entry)) {
      // Once true it stays true, wherever in the scanned entries the error stands.
      hasContextWindowError ||= entry.errorCode === 'context_window_exceeded';
      samples.push(entry.errorCode ?? '', entry.errorTitle ?? '', entry.message);
    }
    for (const block of blocksOf(entry)) {
      // Only the assistant's own text is sampled. The current user message is added by the caller.
      if (block.type === 'text' && entry.type === 'assistant') samples.push(block.text);
      if (block.type === 'tool_use') toolNames.push(block.name || 'unknown');
      if (block.type !== 'tool_result') continue;
      if (block.is_error === true) errorCount += 1;
      samples.push(toolResultText(block));
    }
  }
  return { samples, toolNames, errorCount, hasContextWindowError };
}

export function collectTurnRoutingSignals(userText: string, turn: RoutingTurnContext): TurnRoutingSignals {
  const recent = scanEntries(turn.entries.slice(-desktop.recentSignalEntryScanLimit));
  const promptTypes = uniqueStrings(turn.pendingUserActionRequests.map(({ type }) => type));
  // `join` writes a missing summary or status as an empty string, so no "undefined" gets into the
  // text that is searched.
  const haystack = compactWhitespace(
    [
      userText,
      turn.sessionSummary,
      turn.progressNext,
      turn.currentStatus?.message,
      ...recent.samples,
      ...recent.toolNames,
      ...promptTypes,
    ].join(' '),
  );
  const tokenPressureTokens = estimatePromptPressureTokens(turn.usage);
  const contextMaxTokens = finitePositive(turn.usage?.contextMaxTokens);
  // The browser check looks at all scanned tool names, also those cut from `recentToolNames`. The
  // ratio is undefined unless both figures are known; 120,000 of 200,000 tokens give 0.6, and a
  // division by zero cannot occur because `finitePositive` has ruled out 0.
  return {
    recentToolNames: uniqueStrings(recent.toolNames).slice(0, desktop.maxRecentToolNames),
    recentToolErrorCount: recent.errorCount,
    hasBrowserFlow:
      turn.pendingBrowserWait ||
      promptTypes.includes(safety.browserWaitPromptType) ||
      recent.toolNames.some((name) => includesAnyHint(name, safety.browserToolNameHints)),
    hasAuthFlow:
      turn.activeAuthServerCount > 0 ||
      safety.authPromptTypes.some((type) => promptTypes.includes(type)) ||
      includesAnyHint(haystack, safety.authContextHints),
    hasFinancialFlow: includesAnyHint(haystack, safety.financialContextHints),
    hasRecentContextWindowError: recent.hasContextWindowError,
    activePromptTypes: promptTypes,
    backgroundTaskTypes: uniqueStrings(turn.backgroundTasks.map(({ type }) => type)),
    tokenPressureTokens,
    contextMaxTokens,
    contextPressureRatio: tokenPressureTokens && contextMaxTokens && tokenPressureTokens / contextMaxTokens,
  };
}

/** Why a heavy or sensitive turn stays on its base model without the router being asked. */
export function localRoutingBlockReason(
  signals: TurnRoutingSignals,
  sonnetContextWindow: number,
): LocalRoutingBlockReason | undefined {
  if (signals.hasRecentContextWindowError) return 'recent_context_window_error';
  // Unknown usage counts as 0, so missing figures alone do not hold a turn back.
  const { tokenPressureTokens = 0, contextPressureRatio = 0 } = signals;
  // The tokens are measured against Sonnet's window and the ratio against the session's own. If
  // the comfort ratio were 0.5 and the window 200,000, a turn would stay from 100,000 tokens on,
  // even if its base model had plenty of room left.
  if (
    tokenPressureTokens >= Math.round(safety.sonnetComfortRatio * sonnetContextWindow) ||
    contextPressureRatio >= safety.contextPressureRatio
  )
    return 'context_pressure';

  const flows = [signals.hasBrowserFlow, signals.hasAuthFlow, signals.hasFinancialFlow];
  // One sensitive flow is not enough by itself. An auth flow without tool errors passes, and with
  // one error it stays; without errors it takes all three flows, or an open browser wait.
  const isUnsafe =
    signals.activePromptTypes.includes(safety.browserWaitPromptType) ||
    (signals.recentToolErrorCount > 0 && flows.some(Boolean)) ||
    flows.every(Boolean);
  return isUnsafe ? 'unsafe_turn_context' : undefined;
}
