import { join } from 'node:path';
import { baseSlugOf } from '@ostral/core/integrations/display-slug';
import { encodeIconToDataUrl } from '@ostral/shared/icons/encode-icon';
import { getBundledAssetsDirs } from '@ostral/shared/paths/bundled-assets';
import { isPlainPathSegment } from '@ostral/shared/paths/path-segment';

const LOGO_EXTENSIONS = ['svg', 'png', 'jpg', 'jpeg', 'webp', 'ico'];

/** Holds misses too: the logos ship with the application and do not change while it runs. */
const integrationLogoCache = new Map<string, string | undefined>();

function findLogo(slug: string): string | undefined {
  // The slug comes from a tool name, which an MCP server chooses.
  if (!isPlainPathSegment(slug)) return undefined;
  for (const dir of getBundledAssetsDirs('integration-logos')) {
    for (const extension of LOGO_EXTENSIONS) {
      const logo = encodeIconToDataUrl(join(dir, `${slug}.${extension}`));
      if (logo) return logo;
    }
  }
  return undefined;
}

/** The app's logo as a data URL. */
export function resolveBundledIntegrationLogo(slug: string): string | undefined {
  const base = baseSlugOf(slug);
  if (!integrationLogoCache.has(base)) integrationLogoCache.set(base, findLogo(base));
  return integrationLogoCache.get(base);
}
