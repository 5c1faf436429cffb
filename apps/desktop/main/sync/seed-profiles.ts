import type { StylePlatform } from '@ostral/action-cards-core/manifest';
import { clampStyleProfileBody, isStylePlatform } from '@ostral/action-cards-core/style-profile';
import { baseSlugOf } from '@ostral/core/integrations/display-slug';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { readMemoryDocuments } from './memory-documents';

export interface SeedProfile {
  platform: StylePlatform;
  body: string;
}

// The agent wrote these files freehand, so their front matter need not be valid YAML.
const FRONT_MATTER = /^---[\r\n]+(.*?)[\r\n]+---[\r\n]+(.*)$/s;

function parseStyleProfile(text: string): SeedProfile[] {
  const [, frontMatter = '', rest = ''] = FRONT_MATTER.exec(text) ?? [];
  const body = clampStyleProfileBody(rest.trim());
  if (!body || !/type:\s*style-profile/i.test(frontMatter)) return [];
  const sources = /^\s*source:(.*)$/m.exec(frontMatter)?.[1] ?? '';
  return sources
    .split(',')
    .map((source) => source.trim())
    .map(baseSlugOf)
    .filter(isStylePlatform)
    .map((platform) => ({ platform, body }));
}

/** The writing styles that earlier releases kept as memory files. The first file by name wins a platform. */
export function readSeedProfiles(memoryDir: string = getMemoryDir()): SeedProfile[] {
  const profiles = new Map<StylePlatform, SeedProfile>();
  for (const profile of readMemoryDocuments(memoryDir).flatMap(({ text }) => parseStyleProfile(text))) {
    if (!profiles.has(profile.platform)) profiles.set(profile.platform, profile);
  }
  return [...profiles.values()];
}
