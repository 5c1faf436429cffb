/** Each rewrite gives back the very same input when it has nothing to change. */
import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import { BROWSER_CALLER_ARGUMENT } from '../../chrome/lease-files';
import { expandPath } from '../../paths/portable-path';
import { extractWorkspaceSlug } from '../../paths/workspace-slug';
import { CONNECTOR_SKILLS_PLUGIN_NAME, getConnectorSkillsDir } from '../../skills/connector-skills';
import { loadSkillBySlug, resolveSkillFile } from '../../skills/skill-storage';
import type { BackendConfig } from '../backend-config';

type ToolInput = Record<string, unknown>;

export interface SkillContext {
  workspaceRootPath: string;
  workspaceId: string;
  sessionWorkingDirectory?: string;
  onDebug?: (line: string) => void;
}

interface UploadContext {
  sdkCwd: string;
  giveOwnName?: BackendConfig['giveOwnName'];
}

export const CHROME_TOOL_PREFIX = 'mcp__chrome-browser__';

const FILE_PATH_TOOLS = new Set(['Read', 'Write', 'Edit', 'MultiEdit', 'Glob', 'Grep', 'NotebookEdit']);
const PATH_FIELD_LABELS = { file_path: 'path', notebook_path: 'notebook path', path: 'search path' };
const UPLOAD_TOOL = `${CHROME_TOOL_PREFIX}upload_file`;
const CHROME_SNAPSHOT_TOOLS = new Set([
  UPLOAD_TOOL,
  ...['click', 'hover', 'fill', 'fill_form', 'press_key', 'drag'].map((name) => CHROME_TOOL_PREFIX + name),
]);

/**
 * A segment "~" and what follows it, but not a file name like "~$report.docx". On Windows the engine has put its working
 * folder before "~\" by the time a hook sees it.
 */
const FROM_HOME = /(?<=^|\\)~(?:[/\\].*)?$/s;

export function expandToolPaths(
  toolName: string,
  input: ToolInput,
  onDebug?: (line: string) => void,
): ToolInput {
  if (!FILE_PATH_TOOLS.has(toolName)) return input;
  let expanded = input;
  for (const [field, label] of Object.entries(PATH_FIELD_LABELS)) {
    const path = input[field];
    const fromHome = typeof path === 'string' && FROM_HOME.exec(path)?.[0];
    if (!fromHome) continue;
    expanded = { ...expanded, [field]: expandPath(fromHome) };
    onDebug?.(`Expanding ${label}: ${path} → ${expanded[field]}`);
  }
  return expanded;
}

/** What a glob has besides the signs that it seeks, and its letters. */
const GLOB_PART = /\\.|\[[^\]]*\]|\{[^{}]*\}|\p{L}/gsu;

function inEachCase(part: string): string {
  return part.replace(GLOB_PART, (sign) => {
    const other = sign === sign.toLowerCase() ? sign.toUpperCase() : sign.toLowerCase();
    return sign.length > 1 || other.length > 1 || other === sign ? sign : `[${sign}${other}]`;
  });
}

/** Also with its accents apart, as programs on a Mac store them in names. */
function inEachForm(part: string): string {
  const isGroup = part.startsWith('{');
  const text = isGroup ? part.slice(1, -1) : part;
  const forms = new Set([text, text.normalize('NFD')].map(inEachCase));
  return isGroup || forms.size > 1 ? `{${[...forms].join()}}` : [...forms].join();
}

/** Where the searches say which names they are for. */
const NAME_FIELDS = new Map([
  ['Glob', 'pattern'],
  ['Grep', 'glob'],
]);

/** The engine compares names sign by sign, and so finds neither "Scan.PDF" among the PDFs nor a Mac's "Müller". */
export function seekNamesInEachForm(toolName: string, input: ToolInput): ToolInput {
  const field = NAME_FIELDS.get(toolName) ?? '';
  const given = input[field];
  if (typeof given !== 'string') return input;
  const pattern = given.replace(/^~(?=[/\\])/, homedir);
  // With a whole path, the search begins in the folder that is named before the first wildcard.
  const [folder = ''] = (isAbsolute(pattern) && /^[^*?[{]*[/\\]/.exec(pattern)) || [];
  const rest = pattern.slice(folder.length).normalize('NFC');
  // As in "Clients\**\*.pdf", where the engine takes a "\" for an escape.
  const names = process.platform === 'win32' ? rest.replace(/\\(?![[\]{}])/g, '/') : rest;
  return { ...input, [field]: folder + names.replace(GLOB_PART, inEachForm) };
}

/** The user's own skills come before connector skills, and those before global ones. */
function resolveSkillPlugin(slug: string, context: SkillContext): string {
  const skill = loadSkillBySlug(context.workspaceRootPath, slug, context.sessionWorkingDirectory);
  if (skill && skill.source !== 'global') return skill.sdkCommand;
  if (resolveSkillFile(join(getConnectorSkillsDir(), 'skills', slug)))
    return `${CONNECTOR_SKILLS_PLUGIN_NAME}:${slug}`;
  return (
    skill?.sdkCommand ?? `${extractWorkspaceSlug(context.workspaceRootPath, context.workspaceId)}:${slug}`
  );
}

/** The engine knows a skill only under the name of the plugin that provides it. */
export function qualifySkillName(toolName: string, input: ToolInput, context: SkillContext): ToolInput {
  const slug =
    toolName === 'Skill' && typeof input.skill === 'string' ? input.skill.split(':').at(-1) : undefined;
  if (!slug) return input;
  const skill = resolveSkillPlugin(slug, context);
  if (skill === input.skill) return input;
  context.onDebug?.(`Skill tool: qualified "${input.skill}" → "${skill}"`);
  return { ...input, skill };
}

/** Every agent of a chat uses the same browser tools, which cannot see who calls. */
export function nameBrowserCaller(toolName: string, input: ToolInput, agentId?: string): ToolInput {
  return agentId && toolName.startsWith(CHROME_TOOL_PREFIX)
    ? { ...input, [BROWSER_CALLER_ARGUMENT]: agentId }
    : input;
}

/**
 * A site keeps the name that a file comes with, and the chat keeps what was attached behind an id. The browser takes only
 * whole paths: a part of one passes for uploaded, and cannot be read.
 */
export async function uploadUnderOwnNames(
  toolName: string,
  input: ToolInput,
  { giveOwnName, sdkCwd }: UploadContext,
): Promise<ToolInput> {
  const { filePaths } = input;
  if (!giveOwnName || toolName !== UPLOAD_TOOL || !Array.isArray(filePaths)) return input;
  const named = filePaths.map((path) => {
    if (typeof path !== 'string') return path;
    const file = expandPath(path, sdkCwd);
    return giveOwnName(file).catch(() => file);
  });
  return { ...input, filePaths: await Promise.all(named) };
}

/** A tool that changes the page returns a fresh snapshot, which saves the model a call. */
export function injectChromeSnapshot(toolName: string, input: ToolInput): ToolInput {
  return CHROME_SNAPSHOT_TOOLS.has(toolName) && !('includeSnapshot' in input)
    ? { ...input, includeSnapshot: true }
    : input;
}
