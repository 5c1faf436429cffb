/*
 * Builds the text that is appended to the engine's preset prompt, from the given options and from
 * files read during the call. It begins with an environment marker and the core instruction,
 * followed by the optional sections in a fixed order. A section's builder returns an empty text
 * when it has nothing to say, and a small helper puts a blank line before those that do, so an
 * absent section leaves no gap. The standing prompts form an exported list of functions over the
 * same options.
 */
import { release } from 'node:os';
import { join } from 'node:path';
import { clampStyleProfileBody } from '@ostral/action-cards-core/style-profile';
import { listTeamMemory, type TeamMemory } from '@ostral/core/account/team-memory';
import { getModelShortName } from '@ostral/core/models/model-names';
import { formatPreferencesForPrompt } from '../config/preferences-text';
import { readTextIfAny } from '../files/read-text';
import { debug } from '../logging/debug';
import { APP_VERSION } from '../version';
import { type CorePromptOptions, getCorePromptModule } from './core-prompt';
import { formatDebugModeContext } from './debug-prompt';
import { getMemoryOverflowPrompt } from './memory-overflow';
import { getProjectContextFilesPrompt } from './project-context-files';

interface WritingStyle {
  platform: string;
  content: string;
}

export interface SystemPromptOptions extends CorePromptOptions {
  /**
   * Both parts are needed: without a log path the debug section stays empty even when enabled.
   */
  debugMode?: { enabled: boolean; logFilePath?: string };
  /**
   * Without it, neither the project's instruction files nor the workspace's CLAUDE.md are
   * mentioned.
   */
  workingDirectory?: string;
  advisorModel?: string;
  /**
   * Added as they are and in the order given, after the advisor section; empty ones are dropped.
   */
  extraSystemPromptSections?: readonly string[];
  onboardingNextStepsHint?: string;
  writingStyles?: readonly WritingStyle[];
  teamMemories?: readonly Pick<TeamMemory, 'slug' | 'name' | 'description'>[];
}

const STYLE_GUIDANCE = `These profiles were learned from the user's own edits of earlier messages, one for each connected messaging platform. When you draft an e-mail or a message for an action card, write it in the voice of that platform's profile. Every account of a platform shares its profile: "gmail-2" uses "gmail". Where no profile matches, write in a natural voice.`;

function getOstralAgentEnvironmentMarker(): string {
  // These are the first characters of the prompt, and a test matches the tag's name literally, so
  // a new name has to change in both places.
  return `<tarnovel_agent_environment version="${APP_VERSION}" platform="${process.platform}" arch="${process.arch}" os_version="${release()}" />`;
}

function formatStyleProfile({ platform, content }: WritingStyle): string {
  const whole = content.trim();
  // The comparison below tells whether the clamp shortened the text: 5000 characters come back as
  // 4096 and get the mark, while a short profile returns unchanged and gets none.
  const body = clampStyleProfileBody(whole);
  return `### Platform: ${platform}\n${body === whole ? body : `${body}\n\n... (truncated)`}`;
}

function getStyleProfilesPrompt(styles: readonly WritingStyle[] = []): string {
  if (styles.length === 0) return '';
  const profiles = styles.map(formatStyleProfile).join('\n\n');
  return `<communication_style_profiles>\n${STYLE_GUIDANCE}\n\n${profiles}\n</communication_style_profiles>`;
}

function getModelAdvisorPrompt(advisorModel: string): string {
  // The instruction carries the short name in lower case: "claude-opus-4-7" becomes "opus".
  const name = getModelShortName(advisorModel).toLowerCase();
  return `<model_advisor>
This session's main conversation uses Sonnet. For difficult planning, a design decision or a review ahead of a risky change, you may consult the advisor model by calling \`mcp__session__call_llm\` (\`call_llm\`) with \`model: "${name}"\`. Keep each consultation narrow and form the final judgement yourself. Everyday edits and low-stakes answers go without the advisor.
</model_advisor>`;
}

/** The engine itself shows them only to a chat that works below the workspace's folder. */
function getWorkspaceInstructionsPrompt({
  workspaceRootPath,
  workingDirectory,
}: SystemPromptOptions): string {
  // The working directory only decides whether there is a section. The file itself is always the
  // one at the workspace's root.
  if (!workspaceRootPath || !workingDirectory) return '';
  const path = join(workspaceRootPath, 'CLAUDE.md');
  const text = readTextIfAny(path);
  // An empty text is returned as it is, so the model never sees an empty pair of tags.
  return text && `<workspace_instructions path="${path}">\n${text}\n</workspace_instructions>`;
}

/** By name, as the index does with the personal ones: without a hint, no question would lead the agent to the team's terms. */
function getTeamMemoriesPrompt({ teamMemories = [] }: SystemPromptOptions): string {
  // The default covers a missing list, and an empty one ends here as well, so the agent is not
  // pointed to a tool with nothing to read.
  if (teamMemories.length === 0) return '';
  const list = teamMemories.map(listTeamMemory).join('\n');
  return `<team_memories>\nBefore work on which one of these may bear, read it with \`read_team_memory\`.\n\n${list}\n</team_memories>`;
}

/**
 * What the user, their team and their workspace have laid down, each text apart. It holds for an agent that helps another, too,
 * whom the engine tells nothing of the other's prompt.
 */
export const STANDING_PROMPTS: ((options: SystemPromptOptions) => string)[] = [
  formatPreferencesForPrompt,
  getMemoryOverflowPrompt,
  getTeamMemoriesPrompt,
  getWorkspaceInstructionsPrompt,
];

/**
 * It accepts false and undefined so that conditions written with && can be passed straight in.
 */
const afterBlankLine = (section: string | false | undefined) => (section ? `\n\n${section}` : '');

/** The text that is appended to the engine's own preset prompt. */
export function getSystemPrompt(options: SystemPromptOptions = {}): string {
  const { debugMode, advisorModel, extraSystemPromptSections = [] } = options;
  // The parts are joined with nothing between them because each brings its own separator. The
  // project files are the exception to the helper: their text starts with one line break, so they
  // follow the previous section without a blank line, and wrapping them would add two more breaks.
  const prompt = [
    `${getOstralAgentEnvironmentMarker()}\n\n${getCorePromptModule(options)}`,
    ...STANDING_PROMPTS.map((read) => afterBlankLine(read(options))),
    afterBlankLine(debugMode?.enabled && formatDebugModeContext(debugMode.logFilePath)),
    getProjectContextFilesPrompt(options.workingDirectory),
    afterBlankLine(getStyleProfilesPrompt(options.writingStyles)),
    afterBlankLine(advisorModel && getModelAdvisorPrompt(advisorModel)),
    ...extraSystemPromptSections.map(afterBlankLine),
    afterBlankLine(options.onboardingNextStepsHint),
  ].join('');
  // The length is in UTF-16 code units, not in tokens.
  debug(`[getSystemPrompt] Prompt length: ${prompt.length}`);
  return prompt;
}
