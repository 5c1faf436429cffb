import type { Persona } from '../transcript/personas';

export const KNOWN_SKILL_CAPABILITIES = ['full_disk_access'] as const;

/** Something the operating system must grant before a skill can run. */
export type SkillCapability = (typeof KNOWN_SKILL_CAPABILITIES)[number];

/** The front matter of a skill file, normalised. */
export interface SkillMetadata {
  name: string;
  description: string;
  globs?: string[];
  alwaysAllow?: string[];
  /** An emoji or a URL. */
  icon?: string;
  /** Slugs of the connected apps the skill needs. */
  requiredSources?: string[];
  requiredCapabilities?: SkillCapability[];
  /** The key of the library's preview picture; the slug stands in when it is absent. */
  previewId?: string;
  /** "workflow" marks a workflow, "connector-guidance" a guide to a connected app. */
  category?: string;
  persona?: Persona;
  userInvocable?: false;
}

export type SkillSource = 'global' | 'workspace' | 'project';

export interface LoadedSkill {
  /** The name of the skill's folder. */
  slug: string;
  /** The command under which the agent engine knows the skill: "<plugin name>:<slug>". */
  sdkCommand: string;
  metadata: SkillMetadata;
  /** The instructions after the front matter. */
  content: string;
  iconPath?: string;
  path: string;
  source: SkillSource;
}
