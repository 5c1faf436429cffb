/*
 * Turns a tool row into words for its name and its group's header, and into the target that the
 * detail view opens.
 */
import { getToolDisplayName } from '@ostral/core/tools/tool-display-names';
import { toolErrorText, toolResultText } from '@ostral/core/transcript/tool-result-text';
import type { ToolDetailTarget } from '../../viewers/tool-results/tool-detail-view';
import type { ToolRowItem } from '../transcript/render-item';
import { toolCallSubject } from './tool-subject';

export function toolRowName({ toolName, toolDisplayMeta }: ToolRowItem): string {
  // `||` rather than `??`, so that an empty display name also falls through to the next choice.
  return toolDisplayMeta?.displayName || (toolName && getToolDisplayName(toolName)) || 'Processing';
}

/** What a group's header says: the call that is at work, else the last one. */
export function latestActivity(rows: readonly ToolRowItem[]): string {
  // With rows done, running, done, the middle one is chosen; with none running, the last. An empty
  // list gives no row.
  const row = rows.findLast(({ status }) => status === 'running') ?? rows.at(-1);
  return row
    ? [toolRowName(row), toolCallSubject(row.toolName, row.toolInput)].filter(Boolean).join(' · ')
    : '';
}

export function toolDetailTarget({
  sourceCallId,
  toolName = '',
  toolInput,
  toolDisplayMeta,
  result,
}: ToolRowItem): ToolDetailTarget {
  const error = toolErrorText(result);
  // An error takes the place of the result's text, and is passed on its own as well.
  return {
    id: sourceCallId,
    toolName,
    toolInput,
    toolDisplayMeta,
    error,
    content: error ?? toolResultText(result),
  };
}
