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

const SDK_BUILT_IN_SLASH_COMMANDS = new Set(['compact']);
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

/** The engine runs a command only when it arrives as bare text, with no context in front of it. */
export function shouldBypassOstralContextForSlashInvocation(
  message: string,
  skills: readonly SlashCommandSkill[],
  hasAttachments: boolean,
): boolean {
  const name = getLeadingSlashCommandName(message);
  if (hasAttachments || !name) return false;
  return SDK_BUILT_IN_SLASH_COMMANDS.has(name) || findBy(skills, 'sdkCommand', name) !== undefined;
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
