/*
 * Collects everything wrong with a skill's text and slug as a list of findings, where an empty
 * list means that it passed. Faults come from the slug, the front matter and the body. Warnings
 * are a separate pass over the body, which parses the text again and lets a parse error through,
 * so it belongs after a clean fault check.
 */
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { INVALID_SLUG_MESSAGE, STRICT_SLUG_PATTERN } from '@ostral/core/skills/skill-slug';
import { slugify } from '@ostral/core/text/slugify';
import { z } from 'zod';
import { type FrontMatterDocument, parseFrontMatter } from '../front-matter/front-matter';

export interface SkillFault {
  path: string;
  message: string;
  suggestion?: string;
}

export const EMPTY_SKILL_FAULT: SkillFault = {
  path: 'content',
  message: 'Skill content is empty (nothing after frontmatter)',
  suggestion: 'Add instructions after the frontmatter describing what the skill should do',
};

const strictMetadata = z.object({
  name: z.string().min(1, "Add a 'name' field with a human-readable title"),
  description: z.string().min(1, "Add a 'description' field explaining what this skill does"),
  globs: z.array(z.string()).optional(),
  alwaysAllow: z.array(z.string()).optional(),
  previewId: z
    .string()
    .regex(STRICT_SLUG_PATTERN, "Use lowercase letters, numbers, and hyphens for 'previewId'")
    .optional(),
});

export function findSlugFaults(slug: string): SkillFault[] {
  if (STRICT_SLUG_PATTERN.test(slug)) return [];
  // When slugify leaves nothing of the input, the suggestion falls back to a fixed sample slug.
  const suggestion = `Suggested: '${slugify(slug) || 'valid-slug-name'}'`;
  return [{ path: 'slug', message: INVALID_SLUG_MESSAGE, suggestion }];
}

/** Checks a skill that is being authored or imported. Unlike loading, it forgives no wrongly typed field. */
export function findSkillFaults(text: string, slug: string): SkillFault[] {
  let document: FrontMatterDocument;
  try {
    document = parseFrontMatter(text);
  } catch (error) {
    const message = `Invalid YAML frontmatter: ${toErrorMessage(error)}`;
    // Without parsed front matter neither fields nor body can be judged, so this fault is returned
    // alone, even if the slug is wrong too.
    return [{ path: 'frontmatter', message, suggestion: 'Check YAML syntax in frontmatter section' }];
  }

  // Slug faults lead the list, which matters to decodeWorkflow: it reports just the first one.
  const faults = findSlugFaults(slug);
  for (const { path, message } of strictMetadata.safeParse(document.data).error?.issues ?? []) {
    // A wrong second entry in globs gives the path "globs.1". A fault of the front matter as a
    // whole has an empty path and is put under SKILL.md.
    faults.push({ path: path.join('.') || 'SKILL.md', message });
  }
  if (!document.body.trim()) faults.push(EMPTY_SKILL_FAULT);
  return faults;
}

/** To the engine "$5" is the sixth word behind the skill's name, and "\$5" an amount. "$5.50" and "US$5" are safe. */
const PLACEHOLDER = /(?<![\w\\])\$\d+(?!\w|[.,]\d)/g;

/** For a skill without faults. */
export function findSkillWarnings(text: string): SkillFault[] {
  // The set names a repeated amount once: "$5, $20 or $5" gives $5 and $20. Without a match, null
  // makes an empty set.
  const amounts = new Set(parseFrontMatter(text).body.match(PLACEHOLDER));
  if (amounts.size === 0) return [];
  const message = `A word of the user's request can take the place of ${[...amounts].join(', ')}. Write an amount as \\$5`;
  return [{ path: 'content', message }];
}
