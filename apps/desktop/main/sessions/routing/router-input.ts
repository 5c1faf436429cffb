/*
 * Writes the text from which the router judges a turn: a fixed task, the user's message, and then
 * what is known of the session and its latest entries. `buildMorphRouterInput` puts the sections
 * together, and the helpers above it each shape one kind of content. Pieces are cut to limits of
 * their own before the whole is cut, so one long field cannot crowd out the rest. An empty piece
 * becomes an empty string and drops out together with its label.
 */
import { MORPH_ROUTING_POLICY } from '@ostral/core/models/routing-policy';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import { compactWhitespace } from '@ostral/core/text/compact-whitespace';
import type { ToolResultBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import { isOstralErrorEntry } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { toolResultText, truncateForRouter } from './router-text';
import type { RoutingTurnContext, TurnRoutingSignals } from './routing-signals';

const limits = MORPH_ROUTING_POLICY.desktop;
const ROUTING_TASK =
  'Routing task: Decide whether the next assistant turn for this live Ostral session can safely and well run on Sonnet. Do not classify only the current user message.';

/**
 * Whitespace is compacted before the cut, so the limit is spent on words and not on indentation.
 */
function excerpt(text: string | undefined, limit: number): string {
  return truncateForRouter(compactWhitespace(text ?? ''), limit);
}

/** Empty when there is nothing to label. */
function labelled(label: string, value: string | number | undefined): string {
  // Zero is a value and keeps its label; only undefined and the empty string drop out.
  return value === undefined || value === '' ? '' : `${label}${value}`;
}

function lines(...texts: string[]): string {
  return texts.filter(Boolean).join('\n');
}

function toolResultsSummary(results: ToolResultBlock[]): string {
  // The counts cover all results, the snippets only the first few that have text. Three results
  // with one error and one empty text give `count=3 errors=1` and at most two snippets.
  const errorCount = results.filter((result) => result.is_error === true).length;
  const snippets = results.map(toolResultText).filter(Boolean).slice(0, limits.maxToolResultSnippets);
  return lines(
    `tool_results: count=${results.length} errors=${errorCount}`,
    ...snippets.map((text) => `tool_result_snippet: ${excerpt(text, limits.maxToolResultSnippetChars)}`),
  );
}

function entryRoutingSummary(entry: SessionEntry): string {
  if (isOstralErrorEntry(entry)) {
    return `ostral_error: ${entry.errorCode ?? 'unknown'} ${entry.errorTitle ?? ''} ${compactWhitespace(entry.message)}`.trim();
  }
  const blocks = blocksOf(entry);
  const results = blocks.filter((block) => block.type === 'tool_result');
  // An entry with tool results is summed up by these alone; other text in it is left out.
  if (results.length > 0) return toolResultsSummary(results);
  const toolNames = blocks.flatMap((block) => (block.type === 'tool_use' ? block.name || 'unknown' : []));
  // Without visible text and tool calls this is empty, and the caller skips the entry.
  return lines(
    labelled(`${entry.type}: `, excerpt(visibleSessionEntryText(entry), limits.maxRecentEntryChars)),
    labelled('assistant_tools: ', toolNames.slice(0, limits.maxAssistantToolNames).join(', ')),
  );
}

function recentEntrySummaries(entries: readonly SessionEntry[]): string[] {
  const summaries: string[] = [];
  // Goes from the newest entry back and puts each summary in front, so the result reads oldest
  // first. Only entries with a summary count towards the limit: with a limit of 2 and A, an empty
  // B and C, it gives A and C.
  for (const entry of entries.toReversed()) {
    const summary = entryRoutingSummary(entry);
    if (summary) summaries.unshift(summary);
    if (summaries.length === limits.recentEntryLimit) break;
  }
  return summaries;
}

function formatSignals(signals: TurnRoutingSignals): string {
  // Flags and the error count are written even when false or 0, so the router can tell "no" from
  // "unknown"; the labelled figures are left out when unknown.
  return lines(
    `browser_flow=${signals.hasBrowserFlow}`,
    `auth_flow=${signals.hasAuthFlow}`,
    `financial_flow=${signals.hasFinancialFlow}`,
    `recent_tool_errors=${signals.recentToolErrorCount}`,
    signals.hasRecentContextWindowError ? 'recent_context_window_error=true' : '',
    labelled('token_pressure_tokens=', signals.tokenPressureTokens),
    labelled('context_max_tokens=', signals.contextMaxTokens),
    labelled('context_pressure_ratio=', signals.contextPressureRatio?.toFixed(3)),
    labelled('active_prompts=', signals.activePromptTypes.join(', ')),
    labelled('background_tasks=', signals.backgroundTaskTypes.join(', ')),
    labelled('recent_tools=', signals.recentToolNames.join(', ')),
  );
}

export function buildMorphRouterInput(
  userText: string,
  modelContextBlockCount: number,
  turn: RoutingTurnContext,
  signals: TurnRoutingSignals,
): string {
  // The order matters, because the last cut takes from the end: recent activity goes first, the
  // task and the user's message last. The user's text keeps its line breaks, unlike the excerpts.
  const sections = [
    ROUTING_TASK,
    `Current user message:\n${truncateForRouter(userText.trim(), limits.maxCurrentUserChars) || '[empty]'}`,
    labelled('Active task summary:\n', excerpt(turn.sessionSummary, limits.maxSessionSummaryChars)),
    labelled('Current progress:\n', excerpt(turn.progressNext, limits.maxProgressChars)),
    labelled('Runtime status:\n', excerpt(turn.currentStatus?.message, limits.maxRuntimeStatusChars)),
    lines(
      'Session signals:',
      `context_blocks=${modelContextBlockCount}`,
      `compactions=${turn.compactionCount ?? 0}`,
      formatSignals(signals),
    ),
    labelled('Recent conversation and tool activity:\n', recentEntrySummaries(turn.entries).join('\n---\n')),
  ];
  return truncateForRouter(sections.filter(Boolean).join('\n\n'), limits.maxRouterInputChars);
}
