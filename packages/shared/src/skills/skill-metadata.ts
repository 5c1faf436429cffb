/*
 * Checks the front matter of a skill and turns it into the metadata that the app uses. The schema
 * first checks types, where lenient fields give way instead of failing, then its transform cleans
 * the loosely typed rest with the helpers above it. Keys that the transform does not name are
 * dropped.
 */
import { lenient } from '@ostral/core/json/lenient';
import {
  KNOWN_SKILL_CAPABILITIES,
  type SkillCapability,
  type SkillMetadata,
} from '@ostral/core/skills/skill';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { PERSONAS } from '@ostral/core/transcript/personas';
import { z } from 'zod';
import { validateIconValue } from '../config/icon-values';

/** One text or a list, as distinct trimmed texts. */
function toTexts(value: unknown): string[] {
  // A single text becomes a list of one, and items without usable text fall out: "gmail" and
  // ["gmail", " gmail "] both give ["gmail"].
  const texts = [value].flat().flatMap((item) => trimmedText(item) ?? []);
  return [...new Set(texts)];
}

/**
 * An empty list thus reads the same as a missing field.
 */
const unlessEmpty = <Item>(items: Item[]) => (items.length > 0 ? items : undefined);

function normalizeRequiredSources(value: unknown): string[] | undefined {
  return unlessEmpty(toTexts(value));
}

function normalizeRequiredCapabilities(value: unknown): SkillCapability[] | undefined {
  const named = toTexts(value).map((text) => text.toLowerCase());
  // Filtering the known list, not the named one, drops unknown names and gives a fixed order:
  // "Full_Disk_Access, camera" leaves only "full_disk_access".
  return unlessEmpty(KNOWN_SKILL_CAPABILITIES.filter((capability) => named.includes(capability)));
}

/** Only `name` and `description` can fail: a slip in any other field must not hide the skill. */
export const skillMetadataSchema = z
  .looseObject({
    name: z.string().min(1, "Add a 'name' field with a human-readable title (e.g., 'Git Commit Helper')"),
    description: z
      .string()
      .min(1, "Add a 'description' field explaining what this skill does and when to use it (1-2 sentences)"),
    globs: lenient(z.array(z.string())),
    alwaysAllow: lenient(z.array(z.string())),
    category: lenient(z.string()),
    persona: lenient(z.enum(PERSONAS)),
  })
  .transform(
    (data): SkillMetadata => ({
      name: data.name,
      description: data.description,
      globs: data.globs,
      alwaysAllow: data.alwaysAllow,
      icon: validateIconValue(data.icon, 'Skills'),
      requiredSources: normalizeRequiredSources(data.requiredSources),
      requiredCapabilities: normalizeRequiredCapabilities(data.requiredCapabilities),
      previewId: trimmedText(data.previewId),
      category: data.category,
      persona: data.persona,
      userInvocable: data['user-invocable'] === false ? false : undefined,
    }),
  );
