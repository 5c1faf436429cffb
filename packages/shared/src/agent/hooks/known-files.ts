import { access } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { PostToolUseHookInput } from '@anthropic-ai/claude-agent-sdk';
import { isRecord } from '@ostral/core/json/is-record';
import { isWriteProtected } from '../../files/write-protection';

const WRITING_TOOLS = new Set(['Write', 'NotebookEdit', 'Edit', 'MultiEdit']);
/** An edit names the text that it replaces. These do not say what was there. */
const REPLACING_TOOLS = new Set(['Write', 'NotebookEdit']);

function pathIn(input: unknown, sdkCwd: string): string | undefined {
  const path = isRecord(input) && (input.file_path ?? input.notebook_path);
  return typeof path === 'string' && path ? resolve(sdkCwd, path) : undefined;
}

/**
 * The files that one process of the engine has read or written. One that resumes a conversation takes what is in a file
 * by then for what the agent left there, though the user may have worked on it since.
 */
export class KnownFiles {
  /** Of the tools whose calls `note` is to hear of. */
  static readonly matcher = 'Read|Write';

  private readonly paths = new Set<string>();

  constructor(private readonly sdkCwd: string) {}

  /** Only for a call that has succeeded. */
  note({ tool_input: input }: Pick<PostToolUseHookInput, 'tool_input'>): void {
    const path = pathIn(input, this.sdkCwd);
    if (path) this.paths.add(path);
  }

  /** The reason to refuse a call that would undo what the user has done to a file. */
  async refuseWrite(toolName: string, input: Record<string, unknown>): Promise<string | undefined> {
    const path = WRITING_TOOLS.has(toolName) ? pathIn(input, this.sdkCwd) : undefined;
    // On a share that does not answer, this takes long.
    const isThere =
      path &&
      (await access(path).then(
        () => true,
        () => false,
      ));
    if (!isThere) return undefined;
    if (isWriteProtected(path))
      return `${path} is write-protected, so it is to stay as it is. Write a copy under another name, and tell the user.`;
    return REPLACING_TOOLS.has(toolName) && !this.paths.has(path)
      ? `${path} may have changed since you last saw it. Read it first.`
      : undefined;
  }
}
