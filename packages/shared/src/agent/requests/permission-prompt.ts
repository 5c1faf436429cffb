/*
 * Puts a tool call into words, either as the request a user is shown for approval or as the
 * refusal the model reads when nobody can be asked. Both look up the command or path in the same
 * way, so they name the same target for a call. A table gives the type and wording of known tools,
 * and other names fall back to a generic prompt.
 */
import { randomBytes } from 'node:crypto';
import type { PermissionRequest, PermissionRequestType } from '@ostral/core/agent/permission-request';

type ToolInput = Record<string, unknown>;

interface Prompt {
  type: PermissionRequestType;
  text: string;
  /**
   * Stands between text and detail, `: ` when left out: Bash with `ls` reads "Run shell command:
   * ls", Grep on `/etc` reads "Search files in /etc".
   */
  joiner?: string;
}

const EDIT: Prompt = { type: 'file_write', text: 'Edit file' };
const SEARCH: Prompt = { type: 'file_read', text: 'Search files', joiner: ' in ' };
const PROMPTS: Record<string, Prompt> = {
  Bash: { type: 'bash', text: 'Run shell command' },
  KillShell: { type: 'bash', text: 'Kill shell process' },
  Write: { type: 'file_write', text: 'Write file' },
  Edit: EDIT,
  MultiEdit: EDIT,
  NotebookEdit: { type: 'file_write', text: 'Edit notebook' },
  Read: { type: 'file_read', text: 'Read file' },
  Glob: SEARCH,
  Grep: SEARCH,
};

function extractPermissionDetail(toolName: string, input: ToolInput): string | undefined {
  // Tools outside the table look for a path too. The first string wins, even an empty one, which
  // the callers then treat as no detail.
  const candidates =
    PROMPTS[toolName]?.type === 'bash' ? [input.command] : [input.file_path, input.notebook_path, input.path];
  return candidates.find((value) => typeof value === 'string');
}

export function buildPermissionRequest(
  sessionId: string,
  toolName: string,
  input: ToolInput,
): PermissionRequest {
  const fallback: Prompt = {
    type: toolName.startsWith('mcp__') ? 'mcp_mutation' : 'other',
    text: `Use ${toolName}`,
  };
  const { type, text, joiner = ': ' } = PROMPTS[toolName] ?? fallback;
  const detail = extractPermissionDetail(toolName, input);
  // The random part keeps apart requests made in the same millisecond, since pending answers are
  // stored by this id.
  return {
    requestId: `perm-${sessionId}-${Date.now()}-${randomBytes(3).toString('hex')}`,
    toolName,
    description: detail ? `${text}${joiner}${detail}` : text,
    type,
    ...(detail && { detail }),
  };
}

/** Tells the model how to go on where nobody can be asked. */
export function buildPermissionDeniedMessageForAgent(toolName: string, input: ToolInput): string {
  const detail = extractPermissionDetail(toolName, input);
  return [
    `Ostral blocked ${toolName}${detail ? ` (${detail})` : ''}: this tool call requires interactive user approval and no permission UI is wired in this session.`,
    'Do NOT claim a permission dialog will appear — none will. Recover by one of: (1) writing to an alternative path the user has already approved (e.g. somewhere under the working directory or ~/.ostral/), (2) producing a unified diff or instructions the user can apply manually, (3) asking the user, in chat, how they want to proceed.',
  ].join('\n\n');
}
