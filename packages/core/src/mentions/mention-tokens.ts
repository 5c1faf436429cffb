import type { LoadedSkill } from '../skills/skill';
import type { ContentBadge } from '../transcript/content-badge';

const MENTION_TOKENS = {
  source: /\[source:([\w-]+)\]/g,
  // The optional first part is a workspace id, which is ignored.
  skill: /\[skill:(?:[\w .-]+:)?([\w-]+)\]/g,
  file: /\[file:([^\]]+)\]/g,
  folder: /\[folder:([^\]]+)\]/g,
};

type MentionToken = keyof typeof MENTION_TOKENS;

interface MentionTokenMatch<Type extends MentionToken = Exclude<MentionToken, 'source'>> {
  type: Type;
  /** The slug or the path. */
  id: string;
  fullMatch: string;
  startIndex: number;
}

/** Each list is in order of first appearance, without duplicates. */
interface MessageReferences {
  skills: string[];
  sources: string[];
  files: string[];
  folders: string[];
}

function findTokens<Type extends MentionToken>(
  text: string,
  type: Type,
  known?: readonly string[],
): MentionTokenMatch<Type>[] {
  return [...text.matchAll(MENTION_TOKENS[type])]
    .map((match) => ({ type, id: match[1] ?? '', fullMatch: match[0], startIndex: match.index }))
    .filter(({ id }) => !known || known.includes(id));
}

/** A message as its user would type it: a token of a skill is "/name" there. */
export const asTyped = (message: string): string => message.replace(MENTION_TOKENS.skill, '/$1');

export function extractMessageReferences(
  text: string,
  skillSlugs: readonly string[],
  sourceSlugs: readonly string[],
): MessageReferences {
  const idsOf = (type: MentionToken, known?: readonly string[]) => [
    ...new Set(findTokens(text, type, known).map(({ id }) => id)),
  ];
  return {
    skills: idsOf('skill', skillSlugs),
    sources: idsOf('source', sourceSlugs),
    files: idsOf('file'),
    folders: idsOf('folder'),
  };
}

export function findMentionTokens(text: string, skillSlugs: readonly string[]): MentionTokenMatch[] {
  return [
    ...findTokens(text, 'skill', skillSlugs),
    ...findTokens(text, 'file'),
    ...findTokens(text, 'folder'),
  ].sort((a, b) => a.startIndex - b.startIndex);
}

/** The chips for a text's skill, file and folder tokens. `skillIcon` answers a data URL by skill slug. */
export function extractMentionBadges(
  text: string,
  skills: readonly Pick<LoadedSkill, 'slug' | 'metadata'>[],
  skillIcon?: (slug: string) => string | undefined,
): ContentBadge[] {
  const names = new Map(skills.map(({ slug, metadata }) => [slug, metadata.name]));
  return findMentionTokens(text, [...names.keys()]).map(({ type, id, fullMatch, startIndex }) => {
    const range = { type, rawText: fullMatch, start: startIndex, end: startIndex + fullMatch.length };
    if (type !== 'skill') return { ...range, label: id.split('/').at(-1) || id, filePath: id };
    const iconDataUrl = skillIcon?.(id);
    return { ...range, label: names.get(id) || id, ...(iconDataUrl && { iconDataUrl }) };
  });
}
