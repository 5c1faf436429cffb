/*
 * Turns a message into active skill slugs, from whose metadata the needed apps and capabilities
 * are then gathered, without duplicates across skills.
 */
import type { LoadedSkill, SkillCapability } from './skill';

/**
 * The lookbehind keeps the blank out of the match, so that slice(1) removes just the slash;
 * matchAll throws without the g flag.
 */
const SLASH_COMMAND = /(?<=^|\s)\/([\w-]+)/g;

/** The skills a message activates: those the composer declared, or else the slash commands in its text. */
export function resolveActiveSkillSlugs(
  message: string,
  skills: readonly LoadedSkill[],
  declaredSlugs: readonly string[] = [],
): string[] {
  const known = new Set(skills.map(({ slug }) => slug));
  const keepKnown = (slugs: readonly string[]) => [...new Set(slugs)].filter((slug) => known.has(slug));

  const declared = keepKnown(declaredSlugs);
  // When no declared slug is loaded, the text decides as if none had been declared.
  if (declared.length > 0) return declared;
  return keepKnown([...message.matchAll(SLASH_COMMAND)].map(([command]) => command.slice(1)));
}

function activeMetadata(activeSlugs: readonly string[], skills: readonly LoadedSkill[]) {
  // A slug without a loaded skill adds nothing.
  return activeSlugs.flatMap((slug) => skills.find((skill) => skill.slug === slug)?.metadata ?? []);
}

export function collectRequiredSources(
  activeSlugs: readonly string[],
  skills: readonly LoadedSkill[],
): string[] {
  return [...new Set(activeMetadata(activeSlugs, skills).flatMap((skill) => skill.requiredSources ?? []))];
}

export function collectRequiredCapabilities(
  activeSlugs: readonly string[],
  skills: readonly LoadedSkill[],
): SkillCapability[] {
  return [
    ...new Set(activeMetadata(activeSlugs, skills).flatMap((skill) => skill.requiredCapabilities ?? [])),
  ];
}
