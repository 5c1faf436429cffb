import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { PostToolUseHookInput } from '@anthropic-ai/claude-agent-sdk';
import { fieldsOf } from '@ostral/core/json/loose-values';
import { pathIn, writeTarget } from './file-writes';

// An agent writes over no file that it does not know whole as it is now.

/** An edit names the text that it replaces. These do not say what was there. */
const REPLACING_TOOLS = new Set(['Write', 'NotebookEdit']);

type NotedCall = Pick<PostToolUseHookInput, 'tool_name' | 'tool_input' | 'tool_response' | 'agent_id'>;

function showsAll({ tool_name: name, tool_response: response }: NotedCall): boolean {
  const { numLines, totalLines } = fieldsOf(fieldsOf(response).file);
  return name !== 'Edit' && !(Number(numLines) < Number(totalLines));
}

/** A program that syncs files can round the rest away. */
const changeTimeOf = ({ mtimeMs }: Stats) => Math.floor(mtimeMs);

/** What one agent of a chat has read, the others have not. The chat's own has no id. */
const keyOf = (path: string, agentId = '') => `${agentId} ${path}`;

/**
 * The files that the agents of one process of the engine have read or written. One that resumes a conversation takes what is in a file
 * by then for what the agent left there, though the user may have worked on it since.
 */
export class KnownFiles {
  /** Of the tools whose calls `note` is to hear of. */
  static readonly matcher = 'Read|Write|Edit|NotebookEdit';

  /** By agent and path, when each was changed as the agent knows it. */
  private readonly changedAt = new Map<string, number>();

  constructor(private readonly sdkCwd: string) {}

  /** Only for a call that has succeeded. */
  async note(call: NotedCall): Promise<void> {
    const path = pathIn(call.tool_input, this.sdkCwd);
    const file = path && (await stat(path).catch(() => undefined));
    if (!file) return;
    const key = keyOf(path, call.agent_id);
    const isOwnChange = call.tool_name === 'Edit' && this.changedAt.has(key);
    if (isOwnChange || showsAll(call)) this.changedAt.set(key, changeTimeOf(file));
    else this.forgetIfChanged(key, file);
  }

  /** The engine forgets only some of them when it summarises a conversation. */
  forgetAll(agentId?: string): void {
    for (const key of this.changedAt.keys())
      if (key.startsWith(keyOf('', agentId))) this.changedAt.delete(key);
  }

  /** The reason to refuse a call that would undo what the user has done to a file. */
  async refuseWrite(
    toolName: string,
    input: Record<string, unknown>,
    agentId?: string,
  ): Promise<string | undefined> {
    const path = writeTarget(toolName, input, this.sdkCwd);
    // On a share that does not answer, this takes long.
    const file = path && (await stat(path).catch(() => undefined));
    if (!file) return undefined;
    const key = keyOf(path, agentId);
    if (!REPLACING_TOOLS.has(toolName)) this.forgetIfChanged(key, file);
    else if (this.changedAt.get(key) !== changeTimeOf(file))
      return `${path} may have changed since you last saw it. Read all of it first, or edit only what is to change. If yours is another document, give it another name.`;
    return undefined;
  }

  /** The engine takes the whole file for known once it has read or edited some of it. */
  private forgetIfChanged(key: string, file: Stats): void {
    if (this.changedAt.get(key) !== changeTimeOf(file)) this.changedAt.delete(key);
  }
}
