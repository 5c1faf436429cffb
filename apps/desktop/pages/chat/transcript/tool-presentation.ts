/*
 * Sorts each tool call into a card, a plain row or nothing, and asks the cards first.
 */
import { OSTRAL_COMPONENT_TOOL_NAMES } from '@ostral/core/tools/component-registry';
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import { shouldHideTool } from '@ostral/core/tools/tool-display-names';
import type { ToolCall, ToolCard } from '../cards/tool-card';
import { TOOL_CARDS } from '../cards/tool-cards';

/** The card that shows a call, else whether it gets a row. */
export function selectToolPresentation(call: ToolCall): ToolCard | 'ordinary-tool' | 'suppressed' {
  // The first card to claim the call wins, even when the tool's name alone would have it
  // suppressed.
  const card = TOOL_CARDS.find((candidate) => candidate.claims(call));
  if (card) return card;
  const { name } = call.toolUse;
  // A name that does not parse as qualified is looked up whole.
  const isComponentTool = OSTRAL_COMPONENT_TOOL_NAMES.has(parseQualifiedToolName(name)?.toolSlug ?? name);
  return isComponentTool || shouldHideTool(name) ? 'suppressed' : 'ordinary-tool';
}
