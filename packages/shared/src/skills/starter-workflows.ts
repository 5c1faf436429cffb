/*
 * Copies the bundled workflow folders into a workspace's skills folder and keeps a marker file
 * there with the slugs handled so far. Each run reads the marker, walks the bundled folders, and
 * writes the grown list back at the end.
 */
import { cpSync, existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { OSTRAL_UTILITY_SKILL_SLUGS } from '@ostral/core/skills/library-skills';
import { z } from 'zod';
import { atomicWriteFileSync } from '../files/atomic-write';
import { debug } from '../logging/debug';
import { getBundledAssetsDir } from '../paths/bundled-assets';
import { listSubfolders } from '../workspaces/subfolders';
import { getWorkspaceSkillsPath } from '../workspaces/workspace-paths';

const MARKER_FILE = '.starter-seeded';

/** What had been seeded when the marker was not yet a list. */
const LEGACY_SEEDED_SLUGS = [
  'clean-my-computer',
  'meeting-prep',
  'morning-briefing',
  'subscription-audit',
  'weekly-review',
];

function readSeededSlugs(markerPath: string): string[] {
  if (!existsSync(markerPath)) return [];
  const marker = readFileSync(markerPath, 'utf8').trim();
  // A marker that is not a JSON list stands for the fixed legacy set, so those five are not copied
  // again.
  if (!marker.startsWith('[')) return LEGACY_SEEDED_SLUGS;
  try {
    return z.array(z.string()).parse(JSON.parse(marker));
  } catch {
    // With an unreadable list nothing counts as seeded: deleted workflows return, while folders
    // still present are kept by the existence check below.
    return [];
  }
}

/** Copies each starter workflow once, so one the user deleted stays deleted. Utility skills are renewed. */
export function seedStarterWorkflows(workspaceRoot: string): void {
  const bundledDir = getBundledAssetsDir('starter-workflows');
  if (!bundledDir) {
    debug('[skills] No bundled starter workflows found');
    return;
  }
  const skillsDir = getWorkspaceSkillsPath(workspaceRoot);
  mkdirSync(skillsDir, { recursive: true });
  const markerPath = join(skillsDir, MARKER_FILE);
  const seeded = new Set(readSeededSlugs(markerPath));

  try {
    let copiedAny = false;
    for (const slug of listSubfolders(bundledDir)) {
      const target = join(skillsDir, slug);
      // Removing the folder first makes the copy below run on each call, so edits inside a utility
      // skill are lost.
      if (OSTRAL_UTILITY_SKILL_SLUGS.has(slug)) rmSync(target, { recursive: true, force: true });
      else if (seeded.has(slug)) continue;

      if (!existsSync(target)) {
        cpSync(join(bundledDir, slug), target, { recursive: true });
        copiedAny = true;
      }
      // A folder that already existed under this slug is recorded too, although nothing was
      // copied.
      seeded.add(slug);
    }
    atomicWriteFileSync(markerPath, JSON.stringify([...seeded]));
    if (copiedAny) debug('[skills] Seeded starter workflows');
  } catch (error) {
    debug('[skills] Failed to seed starter workflows', error);
  }
}
