import type { LoadedSkill } from '@ostral/core/skills/skill';

export function skillFilePath({ path }: LoadedSkill): string {
  return `${path}${path.startsWith('/') ? '/' : '\\'}SKILL.md`;
}

/** The skill's folder from its "skills" segment on, where it has one. */
export function shortSkillLocation({ path }: LoadedSkill): string {
  return path.replace(/^.*[\\/](?=skills[\\/])/s, '');
}

export function skillDescription({ metadata }: LoadedSkill): string {
  return metadata.description || 'No description provided.';
}
