/*
 * Tracks the skill folders of one workspace. A change to the skills folder is compared with the
 * folders seen before, and a change inside one skill reloads just that skill. The initial scan
 * sets the starting point without calling back.
 */
import { existsSync, mkdirSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { toError } from '@ostral/core/errors/error-message';
import { debug } from '../../logging/debug';
import {
  downloadSkillIcon,
  loadAllSkills,
  loadSkill,
  skillNeedsIconDownload,
} from '../../skills/skill-storage';
import { getWorkspaceSkillsPath } from '../../workspaces/workspace-paths';
import type { ConfigWatcherCallbacks } from './callbacks';

/** Turns changes below a workspace's skills folder into additions, edits and removals. */
export class SkillChanges {
  private readonly skillsDir: string;
  /**
   * Holds folder names, including folders that have no loadable skill.
   */
  private knownSkills = new Set<string>();

  constructor(
    private readonly workspaceDir: string,
    private readonly callbacks: ConfigWatcherCallbacks,
  ) {
    this.skillsDir = getWorkspaceSkillsPath(workspaceDir);
  }

  scanSkills(): void {
    mkdirSync(this.skillsDir, { recursive: true });
    try {
      this.knownSkills = this.listFolders();
    } catch (error) {
      debug('[ConfigWatcher] Error scanning skills:', error);
    }
  }

  handleSkillsDirChange(): void {
    try {
      const exists = existsSync(this.skillsDir);
      // `listFolders` builds a new set, so the old one stays intact for comparison. With `a, b`
      // before and `b, c` now, `c` is loaded and reported, `a` is reported as null, and `b` gets
      // no call.
      const before = this.knownSkills;
      this.knownSkills = exists ? this.listFolders() : new Set();

      for (const slug of this.knownSkills) {
        // A folder without a skill file yet is reported by that file's own event.
        const added = before.has(slug) ? null : loadSkill(this.workspaceDir, slug);
        if (added) this.callbacks.onSkillChange?.(slug, added);
      }
      for (const slug of before) {
        if (!this.knownSkills.has(slug)) this.callbacks.onSkillChange?.(slug, null);
      }
      this.callbacks.onSkillsListChange?.(exists ? loadAllSkills(this.workspaceDir) : []);
    } catch (error) {
      debug('[ConfigWatcher] Error handling skills dir change:', error);
      this.callbacks.onError?.('skills/', toError(error));
    }
  }

  /**
   * Reports the skill at once, null included, and does not wait for an icon. If an icon then
   * downloads, the skill is loaded again and reported a second time.
   */
  handleSkillChange(slug: string): void {
    const skill = loadSkill(this.workspaceDir, slug);
    this.callbacks.onSkillChange?.(slug, skill);
    if (!skill?.metadata.icon || !skillNeedsIconDownload(skill)) return;

    // The promise is not awaited, so the debounce's `try` cannot catch a rejection; the `catch`
    // here must.
    downloadSkillIcon(skill.path, skill.metadata.icon)
      .then((iconPath) => {
        if (iconPath) this.callbacks.onSkillChange?.(slug, loadSkill(this.workspaceDir, slug));
      })
      .catch((error: unknown) => debug(`[ConfigWatcher] Icon download failed for skill ${slug}:`, error));
  }

  /** Links to folders count. */
  private listFolders(): Set<string> {
    // `statSync` follows links. An entry that vanishes after the listing, or a link without a
    // target, gives undefined and is filtered out instead of throwing.
    const isFolder = (name: string) =>
      statSync(join(this.skillsDir, name), { throwIfNoEntry: false })?.isDirectory();
    return new Set(readdirSync(this.skillsDir).filter(isFolder));
  }
}
