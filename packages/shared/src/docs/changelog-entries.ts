/*
 * Turns Markdown release notes into a short sorted list of entries. Each file is parsed by its
 * front matter or, without a title and version there, by its name and first heading; the entries
 * are then sorted and cut.
 */
import type { ChangelogEntry } from '@ostral/core/docs/changelog-entry';
import { slugify } from '@ostral/core/text/slugify';
import type { ResourceSet } from './resource-set';

const MAX_DISPLAY_ENTRIES = 10;

/** Plain "key: value" lines rather than YAML, which would read the version 1.10 as the number 1.1. */
function parseFrontmatter(text: string): { fields: Partial<Record<string, string>>; body: string } {
  // Without a front matter block the match is null, and the defaults give no fields and the whole
  // text as body.
  const [, block = '', body = text] = /^---\r?\n([\s\S]*?)\r?\n---\r?\n([\s\S]*)$/.exec(text) ?? [];
  const pairs = [...block.matchAll(/^([^:\n]*):(.*)$/gm)].map(([, key = '', value = '']) => [
    key.trim(),
    value.trim().replace(/^["']|["']$/g, ''),
  ]);
  return { fields: Object.fromEntries(pairs.filter(([key, value]) => key && value)), body };
}

function parseEntry(fileName: string, text: string): ChangelogEntry {
  const { fields, body } = parseFrontmatter(text);
  const { title, version, date = '', subtitle = '', slug } = fields;
  if (title && version)
    return { date, title, subtitle, version, slug: slug ?? slugify(title), content: body.trim() };

  // Early notes are plain Markdown named after their version.
  const namedVersion = fileName.replace(/\.md$/, '').replace(/^\d{4}-\d{2}-\d{2}-/, '');
  return {
    date: '',
    title: /^#[ \t]+(.+)$/m.exec(text)?.[1]?.trim() || 'Release Notes',
    subtitle: '',
    version: namedVersion,
    slug: `v${namedVersion}`,
    content: text.trim(),
  };
}

function compareVersions(a: string, b: string): number {
  const part = (version: string, position: number) => Number(version.split('.')[position]) || 0;
  // The first part that differs decides: 0.2.10 against 0.2.9 gives 0, 0, 1, so 0.2.10 is higher.
  // Missing or non-numeric parts count as 0.
  return [0, 1, 2].map((position) => part(a, position) - part(b, position)).find(Boolean) ?? 0;
}

/** Dated notes first, newest first; then the undated ones by version. */
export function newestEntries(files: ResourceSet): ChangelogEntry[] {
  return [...files]
    .map(([fileName, text]) => parseEntry(fileName, text))
    .sort((a, b) => b.date.localeCompare(a.date) || compareVersions(b.version, a.version))
    .slice(0, MAX_DISPLAY_ENTRIES);
}
