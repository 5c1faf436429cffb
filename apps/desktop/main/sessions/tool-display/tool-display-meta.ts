/*
 * Decides the name, icon and category under which a tool call is shown, for one call or for a
 * loaded transcript. MCP tools are resolved from their qualified name alone. For other tools the
 * input is tried first, as it may name a skill or a command with its own icon, and then a table of
 * fixed names. A transcript shares one set of decorations among all its calls, so that skills and
 * icons are not loaded again for each.
 */
import { getEmojiIcon } from '@ostral/core/icons/icon-values';
import { isRecord } from '@ostral/core/json/is-record';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { parseQualifiedToolName } from '@ostral/core/tools/qualified-tool-name';
import type { ContentBlock, ToolDisplayMeta } from '@ostral/core/transcript/content-block';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { getToolIconsDir } from '@ostral/shared/config/config-dir';
import { encodeIconToDataUrl } from '@ostral/shared/icons/encode-icon';
import { createToolIconFinder } from '@ostral/shared/icons/tool-icons';
import { loadAllSkills } from '@ostral/shared/skills/skill-storage';
import type { AccountLabels } from '../store/account-labels';
import { resolveMcpToolDisplay } from './mcp-tool-display';

/**
 * `Skill` is not listed, so a call whose skill cannot be found gets no display data at all.
 */
const NATIVE_TOOL_NAMES = new Map(
  Object.entries({
    Read: 'Read',
    Write: 'Write',
    Edit: 'Edit',
    Bash: 'Terminal',
    Grep: 'Search',
    Glob: 'Find Files',
    Task: 'Agent',
    Agent: 'Agent',
    TaskCreate: 'Task Created',
    TaskGet: 'Task Details',
    TaskList: 'Task List',
    TaskOutput: 'Task Output',
    TaskStop: 'Stop Task',
    TaskUpdate: 'Task Updated',
    WebFetch: 'Fetch URL',
    WebSearch: 'Web Search',
    TodoWrite: 'Update Todos',
    NotebookEdit: 'Edit Notebook',
    // To a sub-agent. Its own name reads as if somebody had been written to.
    SendMessage: 'Message to Agent',
    KillShell: 'Kill Shell',
    ToolSearch: 'Tool Search',
  }),
);

type ToolInput = Record<string, unknown> | undefined;

/** Where the skills of a session are. */
interface SkillPlaces {
  workspaceRootPath: string;
  workingDirectory?: string;
}

/** What decorates tool calls. Each file is read when it is first needed, and once for a whole transcript. */
function createDecorations({ workspaceRootPath, workingDirectory }: SkillPlaces) {
  let skills: LoadedSkill[] | undefined;
  let findToolIcon: ReturnType<typeof createToolIconFinder> | undefined;
  return {
    findSkill(slug: string) {
      // An empty list is kept as well, so a session without skills is not searched again. If
      // loading throws, nothing is kept and the next call tries anew.
      skills ??= loadAllSkills(workspaceRootPath, workingDirectory);
      return skills.find((skill) => skill.slug === slug);
    },
    findToolIcon(command: string) {
      findToolIcon ??= createToolIconFinder(getToolIconsDir());
      return findToolIcon(command);
    },
  };
}

type Decorations = ReturnType<typeof createDecorations>;

function resolveSkillToolDisplay(command: string, decorations: Decorations): ToolDisplayMeta | undefined {
  // Drops any prefix: `plugin:x:brief` gives `brief`. Without a colon `lastIndexOf` returns -1, so
  // the slice starts at 0 and keeps the whole name.
  const skill = decorations.findSkill(command.slice(command.lastIndexOf(':') + 1));
  if (!skill) return undefined;
  const { name, description, icon } = skill.metadata;
  // The skill's image file comes first, and the icon from its metadata is used only when that
  // gives nothing.
  const iconDataUrl = encodeIconToDataUrl(skill.iconPath) ?? getEmojiIcon(icon);
  return { displayName: name, iconDataUrl, description, category: 'skill' };
}

function resolveBashToolDisplay(command: string, decorations: Decorations): ToolDisplayMeta | undefined {
  const match = decorations.findToolIcon(command);
  // Without a match this is undefined, which lets the caller fall back to `Terminal`.
  return match && { displayName: match.displayName, iconDataUrl: match.iconDataUrl, category: 'native' };
}

function resolveFromInput(
  toolName: string,
  input: ToolInput,
  decorations: Decorations,
): ToolDisplayMeta | undefined {
  // Loading skills and icons reads the disk and may throw, which must not reach whoever shows the
  // call.
  try {
    if (toolName === 'Skill' && typeof input?.skill === 'string')
      return resolveSkillToolDisplay(input.skill, decorations);
    if (toolName === 'Bash' && typeof input?.command === 'string')
      return resolveBashToolDisplay(input.command, decorations);
  } catch {
    // A tool call is shown without its decoration rather than not at all.
  }
  return undefined;
}

/** How a tool call is shown. Never throws. */
export function resolveToolDisplayMeta(
  toolName: string,
  input: ToolInput,
  places: SkillPlaces,
  accountLabels: AccountLabels = {},
  decorations = createDecorations(places),
): ToolDisplayMeta | undefined {
  // Parsed first, since an MCP tool needs neither the input nor the skills, and nothing is loaded
  // for it.
  const mcpTool = parseQualifiedToolName(toolName);
  if (mcpTool) return resolveMcpToolDisplay(mcpTool, accountLabels);
  const displayName = NATIVE_TOOL_NAMES.get(toolName);
  // The input's own display wins: a command with a known icon is shown under that tool's name, and
  // others as `Terminal`. A tool that is in neither place yields undefined.
  return (
    resolveFromInput(toolName, input, decorations) ??
    (displayName ? { displayName, category: 'native' } : undefined)
  );
}

/** Entries that gain nothing are returned as the same objects. */
export function attachToolDisplayMetaToTranscriptEntries(
  entries: readonly SessionEntry[],
  places: SkillPlaces,
  accountLabels: AccountLabels = {},
): SessionEntry[] {
  const decorations = createDecorations(places);
  // Rows come from a file that the engine wrote, so their shape is checked as they are read.
  const decorate = (block: ContentBlock): ContentBlock => {
    // Blocks that already have display data are kept, so a second pass changes nothing. The `?.`
    // lets a null block through untouched.
    if (block?.type !== 'tool_use' || typeof block.name !== 'string' || block.toolDisplayMeta) return block;
    // Input of another shape counts as missing, so the call can still be shown by its name.
    const input = isRecord(block.input) ? block.input : undefined;
    const toolDisplayMeta = resolveToolDisplayMeta(block.name, input, places, accountLabels, decorations);
    return toolDisplayMeta ? { ...block, toolDisplayMeta } : block;
  };
  return entries.map((entry) => {
    if (entry.type !== 'assistant' || !Array.isArray(entry.message?.content)) return entry;
    const content = entry.message.content.map(decorate);
    // `map` builds a new array even if nothing changed, so the blocks are compared one by one. For
    // an empty array `every` is true, and the entry stays as it is.
    const isUnchanged = content.every((block, index) => block === entry.message.content[index]);
    // The entry and its message are copied, not written to, so the caller's objects keep their
    // content.
    return isUnchanged ? entry : { ...entry, message: { ...entry.message, content } };
  });
}
