import {
  buildSlashSkillBadges,
  normalizeSkillSlashCommandForSdk,
  type SlashCommandSkill,
} from '@ostral/core/agent/slash-commands';
import type { ContentBadge } from '@ostral/core/transcript/content-badge';

export interface TurnMessage {
  /** What the agent is sent, and what the user's row shows. */
  runtimeText: string;
  isSlashInvocation: boolean;
  userBadges: ContentBadge[];
}

function contentBadgeKey({ type, start, end, rawText }: ContentBadge): string {
  return [type, start, end, rawText].join(':');
}

function mergeContentBadges(
  existing: readonly ContentBadge[],
  next: readonly ContentBadge[],
): ContentBadge[] {
  const taken = new Set(existing.map(contentBadgeKey));
  return [...existing, ...next.filter((badge) => !taken.has(contentBadgeKey(badge)))];
}

export function buildSessionRuntimeTurnMessage(input: {
  message: string;
  skills: readonly SlashCommandSkill[];
  hasAttachments: boolean;
  existingBadges?: readonly ContentBadge[];
}): TurnMessage {
  const { message, skills, hasAttachments, existingBadges = [] } = input;
  const runtimeText = hasAttachments ? message : normalizeSkillSlashCommandForSdk(message, skills).sdkMessage;
  return {
    runtimeText,
    isSlashInvocation: runtimeText.trimStart().startsWith('/'),
    userBadges: mergeContentBadges(existingBadges, buildSlashSkillBadges(runtimeText, skills)),
  };
}
