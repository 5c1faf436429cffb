/*
 * Keeps a tool call and its result in the transcript as two rows that share the call's id. The
 * start of a call appends an assistant row, and further reports of the same call change that row
 * in place. The result first completes the input of a work-result call, then appends a user row,
 * and at last fills in what the call's row still lacks. Rows are replaced by changed copies, so
 * each step has to look the call up again after an earlier one has changed it.
 */
import type { AgentEventOf } from '@ostral/core/agent/agent-event';
import { MODEL_REGISTRY } from '@ostral/core/models/model-registry';
import { stripLoneSurrogates } from '@ostral/core/text/strip-lone-surrogates';
import { truncate } from '@ostral/core/text/truncate';
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import { isBackgroundTaskReceiptText } from '@ostral/core/transcript/background-task-receipt';
import type { ToolDisplayMeta, ToolUseBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { AssistantEntry } from '@ostral/core/transcript/session-entry';
import { matchesWorkResultToolName } from '@ostral/core/work-results/work-result';
import { localAppOfTool } from '@ostral/shared/session-tools/session-scoped-tools';
import { removeBackgroundTaskByToolUseId } from '../background/background-task-list';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { resolveToolDisplayMeta } from '../tool-display/tool-display-meta';
import { normalizePresentWorkResultArtifactInput } from '../tool-display/work-result-input';
import { appendEntry, newRowIds, replaceEntry } from '../turn/transcript-rows';
import { buildAssistantEntry } from './assistant-entries';

const MAX_STORED_RESULT_LENGTH = 200_000;
const CALL_LLM_TOOL_NAME = 'mcp__session__call_llm';

type ToolInput = Record<string, unknown>;

/** Searches from the end, where a running call is. */
function findToolUse(
  { entries }: SessionInstance,
  toolUseId: string,
): { block: ToolUseBlock; entry: AssistantEntry; index: number } | undefined {
  // A call that is not in the transcript gives `undefined`, and callers have to cope with that: a
  // start then appends a row, while a result is stored without one.
  for (let index = entries.length - 1; index >= 0; index -= 1) {
    const entry = entries[index];
    if (entry?.type !== 'assistant') continue;
    const block = blocksOf(entry).find(
      (candidate) => candidate.type === 'tool_use' && candidate.id === toolUseId,
    );
    if (block?.type === 'tool_use') return { block, entry, index };
  }
  return undefined;
}

/** With the engine's `uuid` the row is known under it from now on. */
function updateToolUse(
  context: SessionContext,
  session: SessionInstance,
  { block, entry, index }: NonNullable<ReturnType<typeof findToolUse>>,
  changes: Partial<ToolUseBlock>,
  uuid = entry.uuid,
): void {
  // The new row is built from the entry that was found, not from the one now at `index`. A lookup
  // must therefore be used for one update only: a second update with the same lookup would write
  // the old content back and lose the first change.
  const content = entry.message.content.map((candidate) =>
    candidate === block ? { ...block, ...changes } : candidate,
  );
  replaceEntry(context, session, index, { ...entry, uuid, message: { ...entry.message, content } });
}

function displayMetaFor(
  session: SessionInstance,
  toolName: string,
  input: ToolInput,
): ToolDisplayMeta | undefined {
  return resolveToolDisplayMeta(
    toolName,
    input,
    { workspaceRootPath: session.workspace.rootPath, workingDirectory: session.workingDirectory },
    session.lastAdditionalServers?.accountLabels,
  );
}

/** The agent may name the model by its short or its display name. */
function withRegisteredModelId(input: ToolInput): ToolInput {
  if (typeof input.model !== 'string') return input;
  const wanted = input.model.toLowerCase();
  // Short names are searched through the whole registry before any display name is tried, so a
  // short name wins when both would match. A name that matches neither is passed on as it came.
  const known =
    MODEL_REGISTRY.find(({ shortName }) => shortName.toLowerCase() === wanted) ??
    MODEL_REGISTRY.find(({ name }) => name.toLowerCase() === wanted);
  return known ? { ...input, model: known.id } : input;
}

export function processToolStart(
  context: SessionContext,
  session: SessionInstance,
  event: AgentEventOf<'tool_start'>,
): void {
  const { toolName, toolUseId, uuid, parentToolUseId } = event;
  // The input is rewritten before the display data is made from it, so the row and its display
  // name the same model.
  const input = toolName === CALL_LLM_TOOL_NAME ? withRegisteredModelId(event.input) : event.input;
  const toolDisplayMeta = displayMetaFor(session, toolName, input);

  const started = findToolUse(session, toolUseId);
  if (!started) {
    const block: ToolUseBlock = {
      type: 'tool_use',
      id: toolUseId,
      name: toolName,
      input,
      ...(toolDisplayMeta && { toolDisplayMeta }),
    };
    appendEntry(context, session, buildAssistantEntry(session, block, { uuid, parentToolUseId }));
    return;
  }
  // A call is reported again when its whole input has arrived.
  const changes = {
    ...(Object.keys(input).length > 0 && { input }),
    ...(toolDisplayMeta && { toolDisplayMeta }),
  };
  // An empty input was left out of the changes, so a report with `{}` cannot wipe arguments that
  // are already stored. Without a `uuid` in the event, the default parameter keeps the row's own.
  updateToolUse(context, session, started, changes, uuid);
}

function resultTextForStorage(text: string): string {
  // The cut comes first because it can split a surrogate pair, and the half that is left is then
  // stripped. The note gives the length before the cut: a text of 250,000 characters is reported
  // with that number, not with the limit of 200,000.
  return stripLoneSurrogates(
    truncate(
      text,
      MAX_STORED_RESULT_LENGTH,
      `\n\n[Truncated for storage: ${text.length.toLocaleString()} chars total]`,
    ),
  );
}

/** An app of this machine has no server of its own. */
function noteIntegrationUse({ services }: SessionContext, session: SessionInstance, toolName: string): void {
  // A tool that belongs neither to a local app nor to a server gives no slug, and nothing is
  // noted.
  const slug = localAppOfTool(toolName) ?? parseQualifiedToolName(toolName)?.serverSlug;
  if (slug) services.markIntegrationUsed?.(session.workspace.rootPath, slug);
}

/** Only once the call has succeeded: the calls that write the file can be of the same reply. */
async function keepWorkResult(
  context: SessionContext,
  session: SessionInstance,
  toolUseId: string,
): Promise<void> {
  const presented = findToolUse(session, toolUseId)?.block;
  if (!presented || !matchesWorkResultToolName(presented.name)) return;
  const input = await normalizePresentWorkResultArtifactInput(session, presented.name, presented.input);
  // The call is looked up anew because other events may have changed the entries during the await.
  // The earlier index could point to another row, and the earlier block could lack newer changes.
  const call = findToolUse(session, toolUseId);
  if (call) updateToolUse(context, session, call, { input });
}

export async function processToolResult(
  context: SessionContext,
  session: SessionInstance,
  event: AgentEventOf<'tool_result'>,
): Promise<void> {
  // The row stores `text`, which falls back to `result` when the event has none. The check for a
  // background receipt further down reads `result` itself, uncut.
  const { toolUseId, uuid, result, text = result, isError } = event;
  if (!isError) await keepWorkResult(context, session, toolUseId);
  // This lookup has to follow `keepWorkResult`, which replaces the call's row. One made earlier
  // would bring the old input back when the display data is added below.
  const call = findToolUse(session, toolUseId);
  const toolName = event.toolName ?? call?.block.name ?? 'unknown';
  if (!isError) noteIntegrationUse(context, session, toolName);

  appendEntry(context, session, {
    type: 'user',
    message: {
      role: 'user',
      content: [
        {
          type: 'tool_result',
          tool_use_id: toolUseId,
          content: [{ type: 'text', text: resultTextForStorage(text) }],
          is_error: isError,
        },
      ],
    },
    parent_tool_use_id: event.parentToolUseId ?? call?.entry.parent_tool_use_id ?? null,
    timestamp: new Date().toISOString(),
    ...newRowIds(session, uuid),
  });
  // Fills in display data only for a call that got none at its start. The input used is the stored
  // one, which `keepWorkResult` may just have completed.
  const lateDisplayMeta =
    call && !call.block.toolDisplayMeta && displayMetaFor(session, toolName, call.block.input);
  if (lateDisplayMeta) updateToolUse(context, session, call, { toolDisplayMeta: lateDisplayMeta });
  // A receipt only says that the work goes on in the background, so its task stays in the list.
  // Another result, also a failed one, ends the task of this call.
  if (!isBackgroundTaskReceiptText(result)) removeBackgroundTaskByToolUseId(context, session, toolUseId);
  context.persistSession(session);
}
