import type { SkillCapability } from './skill';

/** Stops a send whose skills need something that is not in place. Expected control flow, not a fault. */
export class SkillPreconditionFailedError extends Error {
  override readonly name = 'SkillPreconditionFailedError';
  readonly skillSlugs: string[];
  /** Apps that are not usable. The user may run the skill anyway. */
  readonly missingSlugs: string[];
  /** Only the operating system's settings can grant these; they are never bypassed. */
  readonly missingCapabilities: SkillCapability[];

  constructor({
    skillSlugs,
    missingSlugs,
    missingCapabilities = [],
  }: { skillSlugs: string[]; missingSlugs: string[]; missingCapabilities?: SkillCapability[] }) {
    const parts = Object.entries({ sources: missingSlugs, capabilities: missingCapabilities })
      .filter(([, missing]) => missing.length > 0)
      .map(([kind, missing]) => `${kind} [${missing.join(', ')}]`);
    super(`Skill precondition failed: missing ${parts.join(' and ') || 'preconditions'}`);
    this.skillSlugs = skillSlugs;
    this.missingSlugs = missingSlugs;
    this.missingCapabilities = missingCapabilities;
  }
}
