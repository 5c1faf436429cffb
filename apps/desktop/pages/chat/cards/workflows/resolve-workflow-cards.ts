/*
 * Brings offered cards in line with the installed skills, looking each named one up without regard
 * to case.
 */
import { isEmoji } from '@ostral/core/icons/icon-values';
import type { LoadedSkill } from '@ostral/core/skills/skill';
import type { WorkflowCard } from '@ostral/core/tools/workflow-cards';

/** A card that names a workflow shows the installed one, and is dropped when there is none. */
export function resolveWorkflowCards(
  cards: readonly WorkflowCard[],
  skills: readonly LoadedSkill[],
): WorkflowCard[] {
  // Each skill is entered under two names. Where names clash, the later skill in the list wins.
  const skillsByName = new Map(
    skills.flatMap((skill) => [skill.slug, skill.sdkCommand].map((name) => [name.toLowerCase(), skill])),
  );
  return cards.flatMap((card) => {
    // A card without a slug, such as a mere proposal, passes unchanged.
    if (!card.slug) return card;
    const skill = skillsByName.get(card.slug.toLowerCase());
    // An empty array makes `flatMap` leave the card out.
    if (!skill) return [];
    const { name, description, icon, requiredSources = [] } = skill.metadata;
    return {
      ...card,
      slug: skill.slug,
      title: name,
      description,
      requiredApps: requiredSources,
      icon: isEmoji(icon) ? icon : undefined,
    };
  });
}
