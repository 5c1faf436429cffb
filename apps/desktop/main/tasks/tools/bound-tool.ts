import type { SdkTool } from '@ostral/claude-agent-sdk/tools';
import { errorResult } from '@ostral/shared/session-tools/tool-result';
import { z } from 'zod';

/**
 * Makes a tool of the session's own task refuse a `task_id`. An agent that names one means another task, and
 * must not be left to think that it reached it. A plain shape would drop the key before the handler saw it.
 */
export function refusingTaskId(tool: SdkTool): SdkTool {
  return {
    ...tool,
    inputSchema: z.looseObject(tool.inputSchema),
    handler: async (args, extra) =>
      'task_id' in args
        ? errorResult(`${tool.name} is bound to the current task and does not accept task_id.`)
        : tool.handler(args, extra),
  };
}
