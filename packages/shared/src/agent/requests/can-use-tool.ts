import type { CanUseTool } from '@anthropic-ai/claude-agent-sdk';
import { ASK_USER_QUESTION_TOOL_NAME } from '@ostral/core/tools/ask-user-question';
import { isProjectClaudeOwnedWrite } from '../hooks/file-writes';
import type { UserRequests } from './user-requests';

interface CanUseToolScope {
  sessionId: string;
  sdkCwd: string;
  /** Asked at each question: the engine names its session only once it runs. */
  getThreadId(): string;
}

/** Even with permissions bypassed, the engine asks about questions and about writes to sensitive paths. */
export function buildCanUseTool(
  requests: UserRequests,
  { sessionId, sdkCwd, getThreadId }: CanUseToolScope,
): CanUseTool {
  return async (toolName, input, { toolUseID, signal }) => {
    if (toolName === ASK_USER_QUESTION_TOOL_NAME)
      return requests.askQuestions(getThreadId(), toolUseID, input, signal);
    if (isProjectClaudeOwnedWrite(toolName, input, sdkCwd)) return { behavior: 'allow', updatedInput: input };
    return requests.requestPermission(sessionId, toolName, input, signal);
  };
}
