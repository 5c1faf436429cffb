/*
 * Finds the parts of a message that are drawn as badges, with `start` and `end` as offsets into
 * the text.
 */
import { extractMentionBadges } from '@ostral/core/mentions/mention-tokens';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import type { ContentBadge } from '@ostral/core/transcript/content-badge';

function commandBadges(text: string): ContentBadge[] {
  const [rawText] = /^\/compact(?=\s|$)/i.exec(text) ?? [];
  return rawText ? [{ type: 'command', label: 'Compact', rawText, start: 0, end: rawText.length }] : [];
}

function planFileBadges(text: string): ContentBadge[] {
  const [, prefix, filePath] = /^(Read the plan at )(.+?) and execute it\.?$/i.exec(text) ?? [];
  if (!prefix || !filePath) return [];
  const label = filePath.split(/[/\\]/).at(-1) || 'plan.md';
  // For `Read the plan at /tmp/a.md and execute it.` the prefix has 17 characters and the path 9,
  // so the badge spans 17 to 26 and is labelled `a.md`.
  const start = prefix.length;
  return [{ type: 'file', label, rawText: filePath, filePath, start, end: start + filePath.length }];
}

/** Adds the badges that follow from the text alone to those of the caller. */
export function buildMessageBadges(
  text: string,
  badges: readonly ContentBadge[],
  skills: readonly LoadedSkill[],
): ContentBadge[] {
  // Where a mention starts at the same offset as a caller's badge, the caller's wins.
  const mentions = extractMentionBadges(text, skills).filter(
    ({ start }) => !badges.some((badge) => badge.start === start),
  );
  return [...commandBadges(text), ...badges, ...mentions, ...planFileBadges(text)];
}
