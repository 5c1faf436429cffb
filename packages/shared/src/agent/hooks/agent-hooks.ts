import type { HookCallback, Options } from '@anthropic-ai/claude-agent-sdk';
import { debug } from '../../logging/debug';
import {
  recordTurnPolicyTelemetry,
  recordTurnPolicyToolBatch,
  type TurnPolicyState,
} from '../turn-policy/turn-policy';
import { type PreToolUseContext, runPreToolUseHook } from './pre-tool-use';

/** The hooks outlive the turn that spawned their process, so they read the agent's state at each call. */
export function buildAgentHooks(
  getContext: () => PreToolUseContext,
  getTurnPolicyState: () => TurnPolicyState,
): Options['hooks'] {
  const hook: HookCallback = async (input) => {
    switch (input.hook_event_name) {
      case 'PreToolUse':
        return runPreToolUseHook(input, getContext());
      case 'PostToolBatch':
        recordTurnPolicyToolBatch(getTurnPolicyState(), input.tool_calls);
        recordTurnPolicyTelemetry(getTurnPolicyState(), 'turn_policy.tool_batch_recorded');
        break;
      case 'SubagentStart':
        debug(`[ClaudeAgent] SubagentStart: agent_id=${input.agent_id}, type=${input.agent_type}`);
        break;
      case 'SubagentStop':
        debug(`[ClaudeAgent] SubagentStop: agent_id=${input.agent_id}`);
        break;
    }
    return { continue: true };
  };
  const everyCall = [{ hooks: [hook] }];
  return {
    PreToolUse: everyCall,
    PostToolBatch: everyCall,
    SubagentStart: everyCall,
    SubagentStop: everyCall,
  };
}
