/*
 * Gathers the skills, memory documents and automations that are worth uploading, and leaves out
 * what the application ships or seeds itself. Each of the three selectors filters its own source
 * and shapes the records, with a modification time beside each one. Skills and memory files are
 * compared with the shipped text, so an edited default counts as the user's own. Everything is
 * read synchronously and nothing is written.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Workspace } from '@ostral/core/config/stored-config';
import { OSTRAL_UTILITY_SKILL_SLUGS } from '@ostral/core/skills/library-skills';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { parseFrontMatter } from '@ostral/shared/front-matter/front-matter';
import { getBundledAssetsDir } from '@ostral/shared/paths/bundled-assets';
import { hashContent, readMarker, SEEDED_DEFAULTS_MARKER } from '@ostral/shared/prompts/default-memories';
import { loadAllSkills, resolveSkillFile } from '@ostral/shared/skills/skill-storage';
import { readMemoryDocuments } from './memory-documents';

type WorkspaceFolder = Pick<Workspace, 'name' | 'rootPath'>;

interface StoredAutomation {
  id: string;
  name: string;
  prompt: string;
  cron: string;
  timezone?: string;
  enabled: boolean;
  updatedAt: number;
}

/**
 * `loadAutomations` may throw: that workspace then contributes no automations, and the others are
 * still collected.
 */
export interface CollectorDeps {
  workspaces(): WorkspaceFolder[];
  loadAutomations(workspaceRoot: string): StoredAutomation[];
}

/** One unreadable source must not keep the others from being uploaded. */
function orElse<Value>(fallback: Value, read: () => Value): Value {
  try {
    return read();
  } catch {
    return fallback;
  }
}

/**
 * A file that cannot be examined counts as changed just now.
 */
function mtimeMs(path: string): number {
  return orElse(Date.now(), () => statSync(path).mtimeMs);
}

function skillFilePath(folder: string): string {
  return resolveSkillFile(folder) ?? join(folder, 'SKILL.md');
}

/**
 * Line endings and outer blank space do not count as edits, so a starter skill saved with CRLF
 * still equals the bundled one.
 */
function normalizeBody(body: string): string {
  return body.trim().replaceAll('\r\n', '\n');
}

/**
 * Maps each bundled starter's slug to its normalized body. Without the bundled folder the map is
 * empty, and no skill is then taken for an unedited starter.
 */
function bundledStarterBodies(): Map<string, string> {
  const dir = getBundledAssetsDir('starter-workflows');
  if (!dir) return new Map();
  const readBody = (slug: string) =>
    normalizeBody(parseFrontMatter(readFileSync(skillFilePath(join(dir, slug)), 'utf8')).body);
  const slugs = orElse([], () => readdirSync(dir));
  // Each slug is read under its own guard, so a stray entry drops only itself. The pair is wrapped
  // twice because flatMap removes one level: [['notes', body]] adds the single entry ['notes',
  // body].
  return new Map(slugs.flatMap((slug) => orElse<[string, string][]>([], () => [[slug, readBody(slug)]])));
}

/** Whether the user wrote or edited the skill in this application. */
function isOwnSkill(
  { slug, source, path, metadata, content }: LoadedSkill,
  starterBodies: Map<string, string>,
): boolean {
  return (
    source !== 'project' &&
    !path.split(/[/\\]/).includes('.claude') &&
    !OSTRAL_UTILITY_SKILL_SLUGS.has(slug) &&
    metadata.userInvocable !== false &&
    starterBodies.get(slug) !== normalizeBody(content) &&
    Boolean(metadata.description.trim() && content.trim())
  );
}

function selectSkillsForUpload(workspaces: WorkspaceFolder[]) {
  const starterBodies = bundledStarterBodies();
  const taken = new Set<string>();
  return workspaces.flatMap((workspace) =>
    loadAllSkills(workspace.rootPath).flatMap((skill) => {
      // Every workspace sees the global skills, and they are uploaded once.
      const sourceWorkspace = skill.source === 'global' ? '' : workspace.name;
      // A global skill 'notes' has the key '\0notes' in every workspace, while one belonging to
      // 'Home' has 'Home\0notes'. The separator keeps 'a' + 'bc' apart from 'ab' + 'c'.
      const key = `${sourceWorkspace}\0${skill.slug}`;
      if (taken.has(key) || !isOwnSkill(skill, starterBodies)) return [];
      taken.add(key);
      return {
        sourceSlug: skill.slug,
        sourceWorkspace,
        description: skill.metadata.description,
        body: skill.content,
        sourceUpdatedAtMs: mtimeMs(skillFilePath(skill.path)),
      };
    }),
  );
}

function selectMemoryForUpload() {
  const dir = getMemoryDir();
  const { slugs } = readMarker(join(dir, SEEDED_DEFAULTS_MARKER));
  return readMemoryDocuments(dir).flatMap(({ fileName, text }) => {
    // The marker lists slugs without the extension, so 'plan.md' is looked up as 'plan'. Names
    // from readMemoryDocuments always end in '.md'.
    const seeded = slugs[fileName.slice(0, -'.md'.length)];
    // The hash recorded at seeding must still match the text. After an edit, or once the entry is
    // marked as owned by the user, the document is uploaded.
    const isUntouchedDefault = seeded && !seeded.userOwned && seeded.hash === hashContent(text);
    if (fileName.startsWith('heartbeat') || isUntouchedDefault || !text.trim()) return [];
    return { path: `/${fileName}`, content: text, sourceUpdatedAtMs: mtimeMs(join(dir, fileName)) };
  });
}

function selectAutomationsForUpload(
  workspaces: WorkspaceFolder[],
  loadAutomations: CollectorDeps['loadAutomations'],
) {
  // Stands in for a missing or blank timezone, so that a cron expression is never sent without a
  // zone to read it in.
  const systemTimezone = Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';
  return workspaces.flatMap((workspace) =>
    orElse([], () => loadAutomations(workspace.rootPath))
      .filter(({ id, cron }) => id.trim() && cron.trim())
      .map((automation) => ({
        legacyAutomationId: automation.id,
        sourceWorkspace: workspace.name,
        name: automation.name,
        prompt: automation.prompt,
        cron: automation.cron,
        timezone: automation.timezone?.trim() || systemTimezone,
        enabledOnDesktop: automation.enabled,
        sourceUpdatedAtMs: automation.updatedAt,
      })),
  );
}

/** What only this computer holds: the user's own skills, memory documents and automations. */
export function collectUploads(deps: CollectorDeps) {
  // Asked for once, so that skills and automations are drawn from the same list.
  const workspaces = deps.workspaces();
  return {
    skills: selectSkillsForUpload(workspaces),
    documents: selectMemoryForUpload(),
    automations: selectAutomationsForUpload(workspaces, deps.loadAutomations),
  };
}
