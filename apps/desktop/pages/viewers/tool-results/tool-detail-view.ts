/*
 * Decides how a finished tool call is shown and gathers the data for that view.
 * resolveToolDetailView first tries builtInView, which goes by the tool's name. If that gives
 * undefined, resultView goes by the content: an MCP summary, then JSON, then plain text. The
 * call's error is added at the end, whichever view was chosen.
 */
import { tryParseExactJson } from '@ostral/core/json/exact-json';
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import type { ToolDisplayMeta } from '@ostral/core/transcript/content-block';
import { extensionOf, looksLikeJson } from '../../rich-content/code/content-language';
import { collectFileChanges, type FileChange } from '../diff/file-change';
import type { ToolCallProps } from '../viewer-props';
import {
  formatWebSearchLinks,
  globTerminalView,
  grepTerminalView,
  parseBashResult,
  parseReadResult,
} from './built-in-results';
import { type McpToolSummary, mcpToolSummary } from './mcp-tool-summary';
import { asText } from './result-text';

/** A finished tool call, as the transcript hands it to the viewers. */
export interface ToolDetailTarget {
  id: string;
  toolName: string;
  toolInput?: Record<string, unknown>;
  /** The text of the result. */
  content: string;
  /**
   * For a shell command the mere presence of an error marks a failure, even if its text is empty.
   */
  error?: string;
  toolDisplayMeta?: ToolDisplayMeta;
}

/**
 * The type property tells the members apart, so checking it gives access to the fields of that
 * view.
 */
type View =
  | ({ type: 'code'; filePath: string; mode: 'read' | 'write'; command?: string } & ReturnType<
      typeof parseReadResult
    >)
  | { type: 'document'; filePath: string; content: string; toolName: 'Write' | 'WebSearch' }
  | {
      type: 'terminal';
      toolType: 'bash' | 'grep' | 'glob';
      command: string;
      output: string;
      description: string;
      exitCode?: number;
    }
  | { type: 'multi-diff'; changes: FileChange[] }
  | ({ type: 'mcp-summary'; title: string } & McpToolSummary & ToolCallProps)
  | ({ type: 'json'; data: unknown; title: string } & ToolCallProps)
  | ({ type: 'generic'; content: string; title: string } & ToolCallProps);

export type ToolDetailView = View & { error?: string };

/**
 * Gives undefined for a tool it does not know and for an edit without changes, and resultView then
 * takes over.
 */
function builtInView(target: ToolDetailTarget): View | undefined {
  const { toolName, toolInput = {}, content, error, toolDisplayMeta } = target;
  // Yields only text that is not empty, so the defaults behind ?? also replace empty strings and
  // values of another type.
  const field = (key: string) => asText(toolInput[key]);
  const filePath = field('file_path') ?? field('path') ?? 'file';
  const searchPath = field('path') ?? '.';
  switch (toolName.toLowerCase()) {
    case 'read':
      return {
        type: 'code',
        mode: 'read',
        filePath,
        command: field('_command'),
        ...parseReadResult(content),
      };
    case 'write': {
      // The type is tested here instead of using field, which would turn an empty string into
      // undefined. An empty file that was written is thus shown as empty and not as the tool's
      // reply.
      const written = {
        filePath,
        content: typeof toolInput.content === 'string' ? toolInput.content : content,
      };
      const isProse = ['md', 'txt'].includes(extensionOf(filePath));
      return isProse
        ? { type: 'document', toolName: 'Write', ...written }
        : { type: 'code', mode: 'write', ...written };
    }
    case 'edit': {
      // Without any change there is nothing to compare, and the result itself is shown instead.
      const changes = collectFileChanges([target]);
      return changes.length > 0 ? { type: 'multi-diff', changes } : undefined;
    }
    case 'bash': {
      const description = field('description') ?? toolDisplayMeta?.displayName ?? '';
      // A known error lets parseBashResult search the whole text for an exit code, not just its
      // start.
      return {
        type: 'terminal',
        toolType: 'bash',
        command: field('command') ?? '',
        description,
        ...parseBashResult(content, error !== undefined),
      };
    }
    case 'grep': {
      const outputMode = field('output_mode') ?? 'files_with_matches';
      return {
        type: 'terminal',
        toolType: 'grep',
        ...grepTerminalView(content, field('pattern') ?? '', searchPath, outputMode),
      };
    }
    case 'glob':
      return {
        type: 'terminal',
        toolType: 'glob',
        ...globTerminalView(content, field('pattern') ?? '*', searchPath),
      };
    case 'websearch':
      // No file stands behind these results, so filePath holds a fixed caption.
      return {
        type: 'document',
        toolName: 'WebSearch',
        filePath: 'Web Search Results',
        content: formatWebSearchLinks(content),
      };
    default:
      return undefined;
  }
}

function resultView({ toolName, toolInput, content, toolDisplayMeta }: ToolDetailTarget): View {
  const mcpTool = parseQualifiedToolName(toolName);
  // Undefined for a tool that is not an MCP tool; spreading it below then adds nothing.
  const call = mcpTool && { qualifiedToolName: toolName, toolInput };
  const summary = mcpTool && mcpToolSummary(mcpTool, content);
  if (summary) return { type: 'mcp-summary', title: toolName, ...summary, ...call };

  const title = toolDisplayMeta?.displayName || toolName;
  // Text that does not parse, or parses to something falsy, goes on to the plain view, so
  // "{broken}" is shown as it stands.
  const data = looksLikeJson(content) ? tryParseExactJson(content) : undefined;
  if (data) return { type: 'json', data, title: title || 'JSON Result', ...call };
  // An empty result falls back to the input, so the view has something to show where there is one.
  return {
    type: 'generic',
    content: content || (toolInput ? JSON.stringify(toolInput, null, 2) : ''),
    title: title || 'Activity',
    ...call,
  };
}

/** Chooses how a call is shown. No result makes it fail: what cannot be read is shown as text. */
export function resolveToolDetailView(target: ToolDetailTarget): ToolDetailView {
  // The error is set last and on its own, so it accompanies the view without having any say in
  // which one is chosen here.
  return { ...(builtInView(target) ?? resultView(target)), error: target.error };
}
