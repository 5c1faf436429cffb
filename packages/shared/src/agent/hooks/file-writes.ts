import { readFileSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join, parse, resolve, sep } from 'node:path';
import { formatValidationResult } from '@ostral/core/config/validation-result';
import { isRecord } from '@ostral/core/json/is-record';
import { isWriteProtected } from '../../files/write-protection';
import {
  detectAppConfigFileType,
  detectConfigFileType,
  validateConfigFileContent,
} from '../../validation/config-file-detection';

type ToolInput = Record<string, unknown>;

const WRITING_TOOLS = new Set(['Write', 'NotebookEdit', 'Edit', 'MultiEdit']);
const PROJECT_CLAUDE_OWNED_SUBDIRS = ['skills', 'commands', 'agents'];

/** The file that a call names, with ".." resolved as the engine will resolve it. */
export function pathIn(input: unknown, sdkCwd: string): string | undefined {
  const path = isRecord(input) && (input.file_path ?? input.notebook_path);
  return typeof path === 'string' && path ? resolve(sdkCwd, path) : undefined;
}

export const writeTarget = (toolName: string, input: ToolInput, sdkCwd: string) =>
  WRITING_TOOLS.has(toolName) ? pathIn(input, sdkCwd) : undefined;

/**
 * The engine could make such files on Windows, but no other program opens one, nor what lies in such a folder. What follows a
 * colon would even be hidden.
 */
const isOutOfReach = (path: string) =>
  process.platform === 'win32' &&
  path
    .slice(parse(path).root.length)
    .split(/[\\/]/)
    .some((name) => /[<>:"|?*]|[. ]$/.test(name));

/** The reason to refuse a write into a file that no program could open then, or that is to stay as it is. */
export async function refuseUnwritable(
  toolName: string,
  input: ToolInput,
  sdkCwd: string,
): Promise<string | undefined> {
  const path = writeTarget(toolName, input, sdkCwd);
  if (!path) return undefined;
  if (isOutOfReach(path))
    return `On Windows, no program could open ${path}. The name of a file or folder must not end with a dot or a blank there, nor hold any of < > : " | ? *. Choose another.`;
  // On a share that does not answer, this takes long.
  const isThere = await stat(path).catch(() => undefined);
  return isThere && isWriteProtected(path)
    ? `${path} is write-protected, so it is to stay as it is. Write a copy under another name, and tell the user.`
    : undefined;
}

function applyEdit(
  text: string,
  { old_string: from, new_string: to, replace_all: everywhere }: ToolInput,
): string {
  if (typeof from !== 'string' || typeof to !== 'string') return text;
  // A function keeps "$&" and the like in the new text literal.
  return everywhere === true ? text.replaceAll(from, () => to) : text.replace(from, () => to);
}

function contentAfter(toolName: string, input: ToolInput, path: string): unknown {
  if (toolName === 'Write') return input.content;
  const edits =
    toolName === 'Edit' ? [input] : Array.isArray(input.edits) ? input.edits.filter(isRecord) : [];
  try {
    return edits.reduce(applyEdit, readFileSync(path, 'utf8'));
  } catch {
    // The tool itself tells the model about a file that it cannot read.
    return undefined;
  }
}

/** The reason to refuse a write that would leave one of the application's configuration files invalid. */
export function validateConfigWrite(
  toolName: string,
  input: ToolInput,
  context: { workspaceRootPath: string; sdkCwd: string; onDebug?: (line: string) => void },
): string | undefined {
  const path = writeTarget(toolName, input, context.sdkCwd);
  const file =
    path && (detectConfigFileType(path, context.workspaceRootPath) ?? detectAppConfigFileType(path));
  if (!path || !file) return undefined;

  const content = contentAfter(toolName, input, path);
  const result =
    typeof content === 'string' && content ? validateConfigFileContent(file, content) : undefined;
  if (!result || result.valid) return undefined;

  context.onDebug?.(
    `Config validation blocked ${toolName} to ${file.displayFile}: ${result.errors.length} errors`,
  );
  return `Cannot write invalid config to ${file.displayFile}.\n\n${formatValidationResult(result)}\n\nFix the errors above and try again.`;
}

/** A write of the project's own skills, commands or agents, which needs no approval. */
export function isProjectClaudeOwnedWrite(toolName: string, input: ToolInput, sdkCwd: string): boolean {
  const path = writeTarget(toolName, input, sdkCwd);
  return PROJECT_CLAUDE_OWNED_SUBDIRS.some((folder) =>
    path?.startsWith(join(resolve(sdkCwd), '.claude', folder) + sep),
  );
}
