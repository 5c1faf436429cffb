import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import type { SessionTurnRequest } from '../turn-request';
import type { Note } from './note';

/** The composer offers those of the workspace's default folder, and the agent would make up what it is only told by name. */
export function describeLostWorkflows({ lostWorkflows = [] }: SessionTurnRequest): Note | undefined {
  if (lostWorkflows.length === 0) return undefined;
  const names = lostWorkflows.map((slug) => `"/${slug}"`).join(', ');
  const text = `The user has picked a workflow that this chat does not have: ${names}. It may belong to another folder, or have been deleted. Tell them so first, and do nothing in its place that they would take for it.`;
  return { contextBlocks: [createOstralContextBlock('workflows_missing', text)] };
}
