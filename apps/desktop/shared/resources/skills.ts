import type { LoadedSkill } from '@ostral/core/skills/skill';

export interface SkillsResource {
  /** The library's skills. With a working folder, that project's skills join the list. */
  list: { params: { workspaceId: string; workingDirectory?: string }; result: LoadedSkill[] };
  delete: { params: { workspaceId: string; skillSlug: string }; result: null };
}
