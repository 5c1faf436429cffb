/*
 * Recognises calls of the scheduling tool and turns their untyped input into a suggestion. The
 * time decides: without a usable one the result is null, while a blank label or rationale is
 * merely left out.
 */
import { isRecord } from '../json/is-record';
import { trimmedText } from '../text/trimmed-text';
import { matchesToolName } from './qualified-tool-name';

/** Any MCP server may offer this tool; the application only renders its calls. */
export const SUGGEST_SCHEDULE_TOOL_NAME = 'suggest_schedule';

export interface ScheduleSuggestion {
  suggestedAt: number;
  label?: string;
  rationale?: string;
}

export function matchesSuggestScheduleToolName(toolName: string | undefined): boolean {
  return matchesToolName(toolName, SUGGEST_SCHEDULE_TOOL_NAME);
}

export function parseSuggestScheduleInput(
  toolName: string | undefined,
  input: unknown,
): ScheduleSuggestion | null {
  if (!matchesSuggestScheduleToolName(toolName) || !isRecord(input)) return null;
  const { suggestedAt } = input;
  // No text is converted, so "5" is refused, as are NaN, infinity, zero and negative numbers.
  if (typeof suggestedAt !== 'number' || !Number.isFinite(suggestedAt) || suggestedAt <= 0) return null;
  const label = trimmedText(input.label);
  const rationale = trimmedText(input.rationale);
  // Fractions are cut off: 12.7 becomes 12.
  return { suggestedAt: Math.floor(suggestedAt), ...(label && { label }), ...(rationale && { rationale }) };
}
