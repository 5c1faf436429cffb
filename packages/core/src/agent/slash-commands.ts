export interface SlashCommandSkill {
  slug: string;
  /** The plugin name, a colon and the slug: the name the engine knows. */
  sdkCommand: string;
  displayLabel?: string;
  iconDataUrl?: string;
}

interface SlashSkillBadge {
  type: 'skill';
  label: string;
  rawText: string;
  iconDataUrl?: string;
  start: number;
  end: number;
}

interface SlashCommandRewrite {
  sdkMessage: string;
  matchedSkillSlug?: string;
  changed: boolean;
}

/** The engine has more, such as "/clear" and "/model", which would change a chat behind the application's back. */
const ENGINE_COMMANDS = new Set(['compact', 'goal']);
const LEADING_COMMAND = /^\/([\w.:-]+)(?=\s|$)/;
const INLINE_COMMAND = /(?<=^|\s)\/([\w.:-]+)(?=\s|$)/g;

function findBy<Skill extends SlashCommandSkill>(
  skills: readonly Skill[],
  field: 'slug' | 'sdkCommand',
  lowerName: string,
) {
  return skills.find((skill) => skill[field].toLowerCase() === lowerName);
}

/** The lower-cased name of the command that starts the message. */
export function getLeadingSlashCommandName(message: string): string | undefined {
  return LEADING_COMMAND.exec(message.trim())?.[1]?.toLowerCase();
}

/** Whether the engine is to run the message. What else begins with "/" is text, and so is all that has attachments. */
export function isSlashCommand(
  message: string,
  skills: readonly SlashCommandSkill[],
  hasAttachments: boolean,
): boolean {
  const name = getLeadingSlashCommandName(message);
  if (hasAttachments || !name) return false;
  return ENGINE_COMMANDS.has(name) || findBy(skills, 'sdkCommand', name) !== undefined;
}

/** A compaction is no question to the model, which reads the context of every other message. */
export function shouldBypassOstralContextForSlashInvocation(
  message: string,
  skills: readonly SlashCommandSkill[],
  hasAttachments: boolean,
): boolean {
  return isSlashCommand(message, skills, hasAttachments) && getLeadingSlashCommandName(message) === 'compact';
}

/** The engine takes every message that begins with "/" for a command. A blank in front makes it text. */
export function guardLeadingSlash(text: string): string {
  return text.startsWith('/') ? ` ${text}` : text;
}

/** The text as it was before `guardLeadingSlash`. */
export function unguardLeadingSlash(text: string): string {
  return text.startsWith(' /') ? text.slice(1) : text;
}

/** Turns a leading bare skill slug into the command that the engine knows. */
export function normalizeSkillSlashCommandForSdk(
  message: string,
  skills: readonly SlashCommandSkill[],
): SlashCommandRewrite {
  const name = getLeadingSlashCommandName(message);
  if (!name) return { sdkMessage: message, changed: false };

  const trimmed = message.trim();
  const asTyped = { sdkMessage: trimmed, changed: trimmed !== message };
  const qualified = findBy(skills, 'sdkCommand', name);
  if (qualified) return { ...asTyped, matchedSkillSlug: qualified.slug };

  const bare = findBy(skills, 'slug', name);
  if (!bare) return asTyped;
  return {
    sdkMessage: `/${bare.sdkCommand}${trimmed.slice(name.length + 1)}`,
    matchedSkillSlug: bare.slug,
    changed: true,
  };
}

export function findSkillForSlashCommand<Skill extends SlashCommandSkill>(
  commandName: string,
  skills: readonly Skill[],
): Skill | undefined {
  const name = commandName.toLowerCase();
  return (
    findBy(skills, 'sdkCommand', name) ??
    findBy(skills, 'slug', name) ??
    findBy(skills, 'slug', name.slice(name.indexOf(':') + 1))
  );
}

/** A badge for every command in the text that names a known skill, in text order. */
export function buildSlashSkillBadges(text: string, skills: readonly SlashCommandSkill[]): SlashSkillBadge[] {
  return [...text.matchAll(INLINE_COMMAND)].flatMap<SlashSkillBadge>(({ 0: rawText, index: start }) => {
    const skill = findSkillForSlashCommand(rawText.slice(1), skills);
    if (!skill) return [];
    return {
      type: 'skill',
      label: skill.displayLabel || rawText,
      rawText,
      ...(skill.iconDataUrl ? { iconDataUrl: skill.iconDataUrl } : {}),
      start,
      end: start + rawText.length,
    };
  });
}
