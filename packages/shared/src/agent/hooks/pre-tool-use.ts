/*
 * Decides for each tool call whether it is refused, goes on with a changed input, or goes on as it
 * came. The checks run first and the first reason ends the call; then the input passes through a
 * chain of rewrites, each working on the result of the one before. Whether anything changed is
 * told by object identity, so a rewrite that has nothing to do must return the very object it was
 * given. What outlasts a call, such as the files known so far, comes in with the context.
 */
import type { PreToolUseHookInput, SyncHookJSONOutput } from '@anthropic-ai/claude-agent-sdk';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isRecord } from '@ostral/core/json/is-record';
import { OSTRAL_COMPONENT_TOOL_NAMES } from '@ostral/core/tools/component-registry';
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import { matchesWorkResultToolName } from '@ostral/core/work-results/work-result';
import type { BackendConfig } from '../backend-config';
import { isProjectClaudeOwnedWrite, refuseUnwritable, validateConfigWrite } from './file-writes';
import {
  CHROME_TOOL_PREFIX,
  expandToolPaths,
  injectChromeSnapshot,
  nameBrowserCaller,
  qualifySkillName,
  type SkillContext,
  seekNamesInEachForm,
  uploadUnderOwnNames,
} from './input-rewrites';
import type { KnownFiles } from './known-files';
import { choosePdfPages, type TakePdfPages } from './pdf-pages';
import { checkRawMessageSend } from './raw-message-send';

const BROWSER_WAIT_TOOL = 'mcp__session__browser_wait_for_user';

export interface PreToolUseContext extends SkillContext {
  sdkCwd: string;
  /** For parts of long PDFs. */
  pagesFolder: string;
  takePdfPages?: TakePdfPages;
  /**
   * Must be the instance that is also told of finished reads and writes; a new one knows no file.
   */
  knownFiles: KnownFiles;
  /**
   * Gets only the tool's name. A returned reason refuses the call.
   */
  refuseToolCall?: BackendConfig['refuseToolCall'];
  giveOwnName?: BackendConfig['giveOwnName'];
  /**
   * Awaited before a browser tool runs; a rejection refuses that call.
   */
  onChromeNeeded?: () => Promise<unknown>;
  onBrowserWait?: (agentId?: string) => void;
}

/** Refuses this call only. With `continue: false` the engine would end the turn before the model read the reason. */
function block(reason: string): SyncHookJSONOutput {
  return {
    continue: true,
    hookSpecificOutput: {
      hookEventName: 'PreToolUse',
      permissionDecision: 'deny',
      permissionDecisionReason: reason,
    },
  };
}

/**
 * Turns a failure into a reason, so that it can stand in the chain of refusals like the other
 * checks.
 */
async function startChromeIfNeeded(
  toolName: string,
  { onChromeNeeded, onDebug }: PreToolUseContext,
): Promise<string | undefined> {
  try {
    if (toolName.startsWith(CHROME_TOOL_PREFIX)) await onChromeNeeded?.();
    return undefined;
  } catch (error) {
    onDebug?.(`[chrome] Lazy acquire failed: ${toErrorMessage(error)}`);
    return `Chrome browser is not available: ${toErrorMessage(error)}. Try again or restart Chrome.`;
  }
}

/** The chat draws these from the calls of its own agent. Those of a sub-agent are in a transcript of its own. */
function refuseToShow(toolName: string, agentId?: string): string | undefined {
  const { toolSlug = '' } = parseQualifiedToolName(toolName) ?? {};
  const isShown = OSTRAL_COMPONENT_TOOL_NAMES.has(toolSlug) || matchesWorkResultToolName(toolName);
  return agentId && isShown
    ? 'Nothing was shown to the user: only the agent that talks to them can do that. So give your report what it takes: what is to be shown, and the full path or the address of each result.'
    : undefined;
}

/** The application's guard and rewriter for every tool call. It runs ahead of the engine's permission stage. */
export async function runPreToolUseHook(
  call: Pick<PreToolUseHookInput, 'tool_name' | 'tool_input' | 'agent_id'>,
  context: PreToolUseContext,
): Promise<SyncHookJSONOutput> {
  const { tool_name: toolName, tool_input: original } = call;
  if (!toolName || !isRecord(original)) return { continue: true };

  if (toolName === BROWSER_WAIT_TOOL) context.onBrowserWait?.(call.agent_id);

  // Comes before the checks that wait for something, and looks at the command as the agent wrote
  // it.
  const rawSend = checkRawMessageSend(toolName, original);
  if (rawSend) {
    context.onDebug?.(`[pre-tool-use] raw-send guard blocked ${toolName}`);
    return block(rawSend);
  }

  // The checks below must see the paths that the tool will really use, such as `~/notes` within
  // the home folder.
  const expanded = expandToolPaths(toolName, original, context.onDebug);
  // `??` goes on only while there is no reason, so the order matters: Chrome comes last and is not
  // started for a call that is refused anyway.
  const refusal =
    refuseToShow(toolName, call.agent_id) ??
    (await context.refuseToolCall?.(toolName)) ??
    (await refuseUnwritable(toolName, expanded, context.sdkCwd)) ??
    (await context.knownFiles.refuseWrite(toolName, expanded, call.agent_id)) ??
    validateConfigWrite(toolName, expanded, context) ??
    (await startChromeIfNeeded(toolName, context));
  if (refusal) return block(refusal);

  const qualified = qualifySkillName(toolName, expanded, context);
  // A string is a reason to refuse, anything else the input to go on with.
  const chosen = await choosePdfPages(toolName, qualified, context);
  if (typeof chosen === 'string') return block(chosen);
  const sought = await uploadUnderOwnNames(toolName, seekNamesInEachForm(toolName, chosen), context);
  const input = nameBrowserCaller(toolName, injectChromeSnapshot(toolName, sought), call.agent_id);
  // Judged by the rewritten input, since that is what the engine will run.
  const isOwnedWrite = isProjectClaudeOwnedWrite(toolName, input, context.sdkCwd);
  if (isOwnedWrite)
    context.onDebug?.(
      `[pre-tool-use] short-circuiting safetyCheck for project-owned .claude write: ${input.file_path}`,
    );
  // Compares references, not contents: a rewrite that returned an equal copy would be reported as
  // a change.
  if (!isOwnedWrite && input === original) return { continue: true };
  // The two parts are independent. A write to `.claude/skills/a/SKILL.md` gets only `allow`,
  // `other:brew` only a new input, and a rewritten input that is also an owned write gets both.
  return {
    continue: true,
    hookSpecificOutput: {
      hookEventName: 'PreToolUse',
      ...(isOwnedWrite && { permissionDecision: 'allow' }),
      ...(input !== original && { updatedInput: input }),
    },
  };
}
