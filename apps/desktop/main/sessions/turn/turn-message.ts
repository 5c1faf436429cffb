import {
  buildSlashSkillBadges,
  isSlashCommand,
  normalizeSkillSlashCommandForSdk,
  type SlashCommandSkill,
  shouldBypassOstralContextForSlashInvocation,
} from '@ostral/core/agent/slash-commands';
import { type ContentBadge, mergeContentBadges } from '@ostral/core/transcript/content-badge';

export interface TurnMessage {
  /** What the agent is sent, and what the user's row shows. */
  runtimeText: string;
  isSlashInvocation: boolean;
  /** Whether the application's own context goes with it. */
  takesContext: boolean;
  userBadges: ContentBadge[];
}

export function buildSessionRuntimeTurnMessage(input: {
  message: string;
  skills: readonly SlashCommandSkill[];
  hasAttachments: boolean;
  existingBadges?: readonly ContentBadge[];
}): TurnMessage {
  const { message, skills, hasAttachments, existingBadges = [] } = input;
  const runtimeText = hasAttachments ? message : normalizeSkillSlashCommandForSdk(message, skills).sdkMessage;
  // What stands behind the command moves with its length.
  const shift = runtimeText.trimEnd().length - message.trimEnd().length;
  const badges = existingBadges.map((badge) => ({
    ...badge,
    start: badge.start + shift,
    end: badge.end + shift,
  }));
  return {
    runtimeText,
    isSlashInvocation: isSlashCommand(runtimeText, skills, hasAttachments),
    takesContext: !shouldBypassOstralContextForSlashInvocation(runtimeText, skills, hasAttachments),
    userBadges: mergeContentBadges(badges, buildSlashSkillBadges(runtimeText, skills)),
  };
}
