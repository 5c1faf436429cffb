import { getEngineProjectsDir } from '../agent/launch/sdk-config';
import { getMemoryDir } from '../config/config-dir';
import { getTasksAlphaEnabled } from '../config/feature-gates';
import { DOC_REFS } from '../docs/docs';
import { readSessionToolGates } from '../session-tools/tool-gates';
import { CODE_MODE_PROMPT, fiberCodeModeSection, type ResearchToolSummary } from './code-mode-prompt';
import { getContactsFilePath } from './contacts-file';
import { getPromptTemplatePath, readPromptTemplate } from './prompt-templates';

export interface CorePromptOptions {
  workspaceRootPath?: string;
  codeModeEnabled?: boolean;
  /** Those of them that run in code mode are listed there. */
  researchTools?: readonly ResearchToolSummary[];
  /** The tools that this chat or run is not given, by their full names. */
  withheldTools?: readonly string[];
}

const FALLBACK_CORE_PROMPT = [
  'Act as a proactive chief of staff: take ownership, make decisions and drive outcomes.',
  'Complete tasks with shell scripts and small programs. Verify before you present, and link the output as proof.',
  'At the end of a turn, check that each action had its effect and suggest one to three next steps.',
  'Contacts and preference learning happen automatically.',
].join('\n');

const TOOL_DISCOVERY_HINT_DEFAULT =
  'If the exact tool is not loaded, use ToolSearch for the specific tool name first.';
const TOOL_DISCOVERY_HINT_CODE_MODE =
  'If a connector path is not loaded yet, look it up with `mcp__connectors__search`: connector tools are absent from ToolSearch and from MCP resource lists, so ToolSearch cannot find them.';

const USER_TODO_HINT_TASKS =
  'What they want on their list goes into their Tasks, through the `mcp__tasks__` tools. A task reminds nobody: for a certain day, create an automation.';
const USER_TODO_HINT_NO_TASKS =
  'Theirs is Tasks, once they switch it on in Settings, General, Beta. Until then, use a connected to-do app or offer a file.';

function userTodoHint(withheldTools: readonly string[]): string {
  if (!getTasksAlphaEnabled()) return USER_TODO_HINT_NO_TASKS;
  return withheldTools.includes('mcp__tasks__create_task') ? '' : USER_TODO_HINT_TASKS;
}

function buildPromptTemplateReplacements({
  workspaceRootPath = 'unknown',
  codeModeEnabled,
  researchTools = [],
  withheldTools = [],
}: CorePromptOptions): Record<string, string> {
  return {
    CONTACTS_FILE: getContactsFilePath(),
    WORKSPACE_DIR: workspaceRootPath,
    CONVERSATIONS_DIR: getEngineProjectsDir(),
    MEMORY_DIR: getMemoryDir(),
    DOCS_DIR: DOC_REFS.docsDir,
    CODE_MODE_PROMPT: codeModeEnabled
      ? `${CODE_MODE_PROMPT}\n\n${fiberCodeModeSection(researchTools)}`.trimEnd()
      : '',
    USER_TODO_HINT: userTodoHint(withheldTools),
    TOOL_DISCOVERY_HINT: codeModeEnabled ? TOOL_DISCOVERY_HINT_CODE_MODE : TOOL_DISCOVERY_HINT_DEFAULT,
  };
}

/** A placeholder without a value stays as it is. */
export function renderPromptTemplate(template: string, replacements: Record<string, string>): string {
  return template.replace(
    /\{\{([A-Z0-9_]+)\}\}/g,
    (placeholder, key: string) => replacements[key] ?? placeholder,
  );
}

const GATED_SECTION = /^\{\{if:(\w+)\}\}(## [\s\S]*?)(?=^(?:\{\{if:\w+\}\})?## |(?![\s\S]))/gm;
const GATED_LINE = /^\{\{if:(\w+)\}\}(.*\n)/gm;

/**
 * A line that begins with "{{if:images}}" is only for sessions that have the tools of that gate, and one that begins
 * with the name of a tool only for those from which it is not withheld. Before a heading it holds for the whole section.
 */
function dropClosedParts(template: string, withheldTools: readonly string[] = []): string {
  const gates = new Map<string, boolean>(Object.entries(readSessionToolGates()));
  const keepOpen = (_marked: string, gate: string, part: string) =>
    (gates.get(gate) ?? !withheldTools.includes(gate)) ? part : '';
  return template.replace(GATED_SECTION, keepOpen).replace(GATED_LINE, keepOpen);
}

/** The product's instruction to the agent, from CORE.md. */
export function getCorePromptModule(options: CorePromptOptions): string {
  const template = readPromptTemplate('core').trim() || FALLBACK_CORE_PROMPT;
  const content = renderPromptTemplate(
    dropClosedParts(template, options.withheldTools),
    buildPromptTemplateReplacements(options),
  );
  return `<prompt_module name="CORE" source="${getPromptTemplatePath('core')}">\n${content}\n</prompt_module>`;
}

/** What the engine tells a sub-agent of the product's instruction, which is else only for the agent that talks to the user. */
export function getSubAgentRules(): string | undefined {
  // A sub-agent cannot ask.
  const [rules] =
    /^## How you work\n.*?(?=^## )/ms.exec(getCorePromptModule({ withheldTools: ['AskUserQuestion'] })) ?? [];
  return (
    rules &&
    `The agent that you work for has these rules, and they hold for you, too. Where you would have to ask the user, leave it, and put the question into your report.\n\n${rules.trim()}`
  );
}
