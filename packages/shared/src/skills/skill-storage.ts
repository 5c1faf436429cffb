import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { downloadIcon, findIconFile, needsIconDownload } from '../config/icon-values';
import { parseFrontMatterLeniently } from '../front-matter/front-matter';
import { isPlainPathSegment } from '../paths/path-segment';
import { listSubfolders } from '../workspaces/subfolders';
import { getWorkspaceSkillsPath } from '../workspaces/workspace-paths';
import { skillMetadataSchema } from './skill-metadata';
import { getSkillRoots, getWorkspaceSkillRoot, type SkillRoot } from './skill-roots';

/** Slugs arrive from pages and from the model, so one that could leave its root names no skill. */
function skillFolder(skillsDir: string, slug: string): string | null {
  return isPlainPathSegment(slug) ? join(skillsDir, slug) : null;
}

const workspaceSkillFolder = (workspaceRoot: string, slug: string) =>
  skillFolder(getWorkspaceSkillsPath(workspaceRoot), slug);

export function resolveSkillFile(folder: string): string | null {
  return ['SKILL.md', 'skill.md'].map((name) => join(folder, name)).find((path) => existsSync(path)) ?? null;
}

function loadSkillFromDir({ dir, source, pluginName }: SkillRoot, slug: string): LoadedSkill | null {
  const path = skillFolder(dir, slug);
  const file = path && resolveSkillFile(path);
  if (!path || !file) return null;
  try {
    const { data, body } = parseFrontMatterLeniently(readFileSync(file, 'utf8'));
    return {
      slug,
      sdkCommand: `${pluginName}:${slug}`,
      metadata: skillMetadataSchema.parse(data),
      content: body,
      iconPath: findIconFile(path),
      path,
      source,
    };
  } catch {
    return null;
  }
}

/** A newer version from a colleague is often imported beside the old one, and bears the same name. */
function tellNamesakesApart(skills: readonly LoadedSkill[]): LoadedSkill[] {
  const names = new Set<string>();
  return skills.map((skill) => {
    const { slug, metadata } = skill;
    const key = metadata.name.toLowerCase();
    const isTaken = names.has(key);
    names.add(key);
    // As in "letters-2".
    const mark = /(?<=-)\d+$/.exec(slug)?.[0] ?? slug;
    return isTaken ? { ...skill, metadata: { ...metadata, name: `${metadata.name} (${mark})` } } : skill;
  });
}

/** Every readable skill that a session of this workspace can use, one per slug. */
export function loadAllSkills(workspaceRoot: string, projectRoot?: string): LoadedSkill[] {
  const skills = getSkillRoots(workspaceRoot, projectRoot).flatMap((root) =>
    listSubfolders(root.dir).flatMap((slug) => loadSkillFromDir(root, slug) ?? []),
  );
  return tellNamesakesApart([...new Map(skills.map((skill) => [skill.slug, skill])).values()]);
}

/** The skill that wins for this slug. Unlike the listing, this follows a linked folder. */
export function loadSkillBySlug(
  workspaceRoot: string,
  slug: string,
  projectRoot?: string,
): LoadedSkill | null {
  for (const root of getSkillRoots(workspaceRoot, projectRoot).reverse()) {
    const skill = loadSkillFromDir(root, slug);
    if (skill) return skill;
  }
  return null;
}

/** The workspace's own skill, whatever other roots hold. */
export function loadSkill(workspaceRoot: string, slug: string): LoadedSkill | null {
  return loadSkillFromDir(getWorkspaceSkillRoot(workspaceRoot), slug);
}

export function skillExists(workspaceRoot: string, slug: string): boolean {
  const folder = workspaceSkillFolder(workspaceRoot, slug);
  return folder !== null && resolveSkillFile(folder) !== null;
}

export function listSkillSlugs(workspaceRoot: string): string[] {
  return listSubfolders(getWorkspaceSkillsPath(workspaceRoot)).filter((slug) =>
    skillExists(workspaceRoot, slug),
  );
}

/** Removes a skill of the workspace, never a global or project one. False when missing or not removable. */
export function deleteSkill(workspaceRoot: string, slug: string): boolean {
  const folder = workspaceSkillFolder(workspaceRoot, slug);
  if (!folder) return false;
  try {
    rmSync(folder, { recursive: true });
    return true;
  } catch {
    return false;
  }
}

export function skillNeedsIconDownload(skill: LoadedSkill): boolean {
  return needsIconDownload(skill.metadata.icon, skill.iconPath);
}

export function downloadSkillIcon(folder: string, iconUrl: string): ReturnType<typeof downloadIcon> {
  return downloadIcon(folder, iconUrl, 'Skills');
}
