import { resolve } from 'node:path';
import type { HookCallback, Options, PostToolBatchHookInput } from '@anthropic-ai/claude-agent-sdk';
import { fieldsOf } from '@ostral/core/json/loose-values';
import { quoteName } from '@ostral/core/text/quoted-text';
import { MCP_QUALIFIED_TOOL_PREFIX } from '@ostral/core/tools/qualified-tool-name';
import { debug } from '../../logging/debug';
import { getSubAgentRules } from '../../prompts/core-prompt';
import { STANDING_PROMPTS, type SystemPromptOptions } from '../../prompts/system-prompt';
import { getDateTimeContext } from '../../prompts/turn-context';
import { type Caller, forgetCalls, noteCaller } from '../../session-tools/each-agent';
import type { BackendConfig } from '../backend-config';
import {
  recordTurnPolicyTelemetry,
  recordTurnPolicyToolBatch,
  type TurnPolicyState,
} from '../turn-policy/turn-policy';
import type { FileGuard } from './file-guard';
import { CHROME_TOOL_PREFIX, expandToolPaths } from './input-rewrites';
import { KnownFiles } from './known-files';
import { type OffloadResult, offloadLargeToolResult } from './large-tool-results';
import { type PreToolUseContext, runPreToolUseHook } from './pre-tool-use';

/** The others read or write none of the user's documents. Some last as long as the user works on one. */
const DOCUMENT_TOOLS = `^(?:Bash|Read|Write|Edit|NotebookEdit|${MCP_QUALIFIED_TOOL_PREFIX}(?!session__(?!(?:save_to_crm|transform_data)$)|chrome-browser__).+)$`;

interface HookContext extends PreToolUseContext {
  /** What the latest message told the agent beside the user's words, such as the working directory and the accounts. */
  messageContext: string;
  /** What holds for each message: the time, the accounts and the working directory, as they are now. */
  standardContext(): string;
  describeReadableVersion?: BackendConfig['describeReadableVersion'];
  /** By which the agent was told what the user and others have laid down. */
  promptOptions(): SystemPromptOptions;
  /** What the time is, where the agent was last told so a while ago. */
  tellTime(): string | undefined;
}

/** Of a long text the engine shows only the beginning, and names a file that has all of it. */
const retell = (context: string) =>
  `${getDateTimeContext(new Date())}\nYour conversation was summarised. What follows came beside the latest message, with the time of that, and some of it may be done by now. If you see only its beginning, read the file that it was saved to before you go on:\n${context}`;

/**
 * A file that the agent finds reads as an attached one does. The engine reads no Word or Excel file, what scripts read there
 * lacks a client's tracked changes, notes and comments, and of an older text the engine shows no "ü" and no "€". It refuses
 * such a call before any hook could take its place.
 */
async function describeReadFiles(
  calls: PostToolBatchHookInput['tool_calls'],
  { sdkCwd, describeReadableVersion }: HookContext,
): Promise<string[]> {
  const paths = calls.flatMap(({ tool_name: name, tool_input: input }) => {
    const { file_path: path } = expandToolPaths(name, fieldsOf(input));
    return name === 'Read' && typeof path === 'string' ? path : [];
  });
  const versions = await Promise.all(
    paths.map(async (path) => {
      const version = await describeReadableVersion?.(resolve(sdkCwd, path));
      return version ? `${quoteName(path)}: ${version}` : '';
    }),
  );
  return versions.filter(Boolean);
}

/** The hooks outlive the turn that spawned their process, so they read the agent's state at each call. */
export function buildAgentHooks(
  getContext: () => HookContext,
  getTurnPolicyState: () => TurnPolicyState,
  offloadResult: OffloadResult,
  fileGuard?: FileGuard,
): Options['hooks'] {
  const callers = new Map<string | undefined, Caller>();
  function callerOf(agentId?: string): Caller {
    const caller = callers.get(agentId) ?? { agentId };
    callers.set(agentId, caller);
    return caller;
  }
  const hook: HookCallback = async (input) => {
    switch (input.hook_event_name) {
      case 'PreToolUse':
        noteCaller(input.tool_use_id, callerOf(input.agent_id));
        return runPreToolUseHook(input, getContext());
      case 'PostToolUse':
        return offloadLargeToolResult(input, offloadResult);
      case 'PostToolBatch': {
        forgetCalls(input.tool_calls.map(({ tool_use_id: toolUseId }) => toolUseId));
        recordTurnPolicyToolBatch(getTurnPolicyState(), input.tool_calls);
        recordTurnPolicyTelemetry(getTurnPolicyState(), 'turn_policy.tool_batch_recorded');
        const news = [
          (!input.agent_id && getContext().tellTime()) || '',
          ...(await describeReadFiles(input.tool_calls, getContext())),
        ];
        return {
          continue: true,
          hookSpecificOutput: {
            hookEventName: input.hook_event_name,
            additionalContext: news.filter(Boolean).join('\n') || undefined,
          },
        };
      }
      case 'SubagentStart':
        debug(`[ClaudeAgent] SubagentStart: agent_id=${input.agent_id}, type=${input.agent_type}`);
        break;
      case 'SessionStart': {
        // Its conversation was summarised. What it saw before, it has from now on only in the words of the summary.
        const { knownFiles, messageContext } = getContext();
        callers.delete(input.agent_id);
        knownFiles.forgetAll(input.agent_id);
        const ownContext = messageContext ? retell(messageContext) : undefined;
        return {
          continue: true,
          hookSpecificOutput: {
            hookEventName: input.hook_event_name,
            additionalContext: input.agent_id ? undefined : ownContext,
          },
        };
      }
      case 'SubagentStop':
        debug(`[ClaudeAgent] SubagentStop: agent_id=${input.agent_id}`);
        break;
    }
    return { continue: true };
  };
  /** When it starts, and when its conversation was summarised. */
  const tellSubAgent = (read: () => string | undefined) => {
    const tell: HookCallback = async (input) => {
      const { hook_event_name: hookEventName } = input;
      if (hookEventName !== 'SubagentStart' && hookEventName !== 'SessionStart') return { continue: true };
      const additionalContext = (input.agent_id && read()) || undefined;
      return { continue: true, hookSpecificOutput: { hookEventName, additionalContext } };
    };
    return tell;
  };
  // Each apart: of a long text the engine shows only the beginning, and names a file that has all of it.
  const tellSubAgents = [
    getSubAgentRules,
    // Of two mailboxes, it would else search either.
    () => getContext().standardContext(),
    ...STANDING_PROMPTS.map((read) => () => read(getContext().promptOptions())),
  ].map(tellSubAgent);
  const noteFile: HookCallback = async (input) => {
    if (input.hook_event_name === 'PostToolUse') await getContext().knownFiles.note(input);
    return { continue: true };
  };
  const keepFiles: HookCallback = async (input) => {
    if (input.hook_event_name === 'PreToolUse') await fileGuard?.beforeCall(input);
    return { continue: true };
  };
  const tellOfLosses: HookCallback = async (input) => {
    const { hook_event_name: hookEventName } = input;
    if (hookEventName !== 'PostToolUse' && hookEventName !== 'PostToolUseFailure') return { continue: true };
    const additionalContext = await fileGuard?.afterCall(input);
    return {
      continue: true,
      ...(additionalContext && { hookSpecificOutput: { hookEventName, additionalContext } }),
    };
  };
  const everyCall = [{ hooks: [hook] }];
  return {
    // Apart, since a call goes ahead when a hook fails: that must not cost the refusals.
    PreToolUse: [...everyCall, { matcher: DOCUMENT_TOOLS, hooks: [keepFiles] }],
    // The engine's own tools limit their output themselves. Long pages of the managed browser are left to the engine, which
    // saves them: a summary would cost money at each click, and the agent would copy ids of elements from it.
    PostToolUse: [
      { matcher: `^(?!${CHROME_TOOL_PREFIX})${MCP_QUALIFIED_TOOL_PREFIX}.*`, hooks: [hook] },
      { matcher: KnownFiles.matcher, hooks: [noteFile] },
      { matcher: DOCUMENT_TOOLS, hooks: [tellOfLosses] },
    ],
    PostToolUseFailure: [{ matcher: DOCUMENT_TOOLS, hooks: [tellOfLosses] }],
    PostToolBatch: everyCall,
    SubagentStart: [{ hooks: [hook, ...tellSubAgents] }],
    SubagentStop: everyCall,
    SessionStart: [{ matcher: 'compact', hooks: [hook, ...tellSubAgents] }],
  };
}
