import { readFileSync } from 'node:fs';
import { join, resolve, sep } from 'node:path';
import { formatValidationResult } from '@ostral/core/config/validation-result';
import { isRecord } from '@ostral/core/json/is-record';
import {
  detectAppConfigFileType,
  detectConfigFileType,
  validateConfigFileContent,
} from '../../validation/config-file-detection';

type ToolInput = Record<string, unknown>;

const CONFIG_WRITE_TOOLS = new Set(['Write', 'Edit', 'MultiEdit']);
const PROJECT_CLAUDE_OWNED_SUBDIRS = ['skills', 'commands', 'agents'];

/** The file a call writes, with ".." resolved as the engine will resolve it. */
function writeTarget(toolName: string, { file_path: path }: ToolInput, sdkCwd: string): string | undefined {
  return CONFIG_WRITE_TOOLS.has(toolName) && typeof path === 'string' && path
    ? resolve(sdkCwd, path)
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
