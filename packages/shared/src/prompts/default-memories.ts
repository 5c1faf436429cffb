/*
 * Copies the bundled Markdown files into the user's memory folder and keeps them current for as
 * long as the user's copy is unchanged. A marker file in that folder holds a record per slug with
 * the hash of the bundled text. Comparing that hash with the bundled text and with the file on
 * disk tells a new release from a user's edit. The marker is read once, each file yields a new
 * record or nothing, and the marker is written back at the end if a record changed.
 */
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { z } from 'zod';
import { getMemoryDir } from '../config/config-dir';
import { atomicWriteFileSync } from '../files/atomic-write';
import { readJsonFileSync } from '../files/read-json';
import { debug } from '../logging/debug';
import { getBundledAssetsDir } from '../paths/bundled-assets';

export const SEEDED_DEFAULTS_MARKER = '.seeded-defaults';

const seedRecord = z.object({
  /** Of the bundled text when it was last seeded. */
  hash: z.string(),
  /** The user's own file was there first, and is never written. */
  userOwned: z.boolean().optional(),
});
const seedMarker = z.object({ slugs: z.record(z.string(), seedRecord) });

type SeedRecord = z.infer<typeof seedRecord>;

export function hashContent(text: string): string {
  return createHash('sha256').update(text).digest('hex');
}

export function readMarker(path: string): z.infer<typeof seedMarker> {
  try {
    return seedMarker.parse(readJsonFileSync(path));
  } catch {
    // A marker that cannot be read or does not fit the schema counts as empty. Memories that exist
    // are then taken for the user's own, and absent ones are written again, even those deleted on
    // purpose.
    return { slugs: {} };
  }
}

/** The memory's new record, or nothing when it stays as it is. */
function seedMemory(slug: string, content: string, record: SeedRecord | undefined): SeedRecord | undefined {
  const target = join(getMemoryDir(), `${slug}.md`);
  const hash = hashContent(content);
  if (record) {
    if (record.userOwned || record.hash === hash) return undefined;
    // An edited file has another hash and a deleted one does not exist. Either way the old record
    // stays, so later releases are held back too.
    const isUntouched = existsSync(target) && hashContent(readFileSync(target, 'utf8')) === record.hash;
    if (!isUntouched) return undefined;
  } else if (existsSync(target)) {
    // Nothing is written here: the hash is that of the bundled text, and the flag alone decides
    // from now on.
    return { hash, userOwned: true };
  }
  atomicWriteFileSync(target, content);
  debug(`[prompts] ${record ? 'Updated' : 'Seeded'} default memory: ${slug}`);
  return { hash };
}

/** Writes each default memory once, and follows later releases until the user edits or deletes it. */
export function seedDefaultMemories(): void {
  const bundledDir = getBundledAssetsDir('default-memories');
  if (!bundledDir) return;
  mkdirSync(getMemoryDir(), { recursive: true });
  const markerPath = join(getMemoryDir(), SEEDED_DEFAULTS_MARKER);
  const { slugs } = readMarker(markerPath);

  try {
    let changed = false;
    for (const fileName of readdirSync(bundledDir).filter((name) => name.endsWith('.md'))) {
      const slug = fileName.slice(0, -'.md'.length);
      try {
        // A file that throws gets no new record, so the next seeding tries it again while the
        // others go on.
        const record = seedMemory(slug, readFileSync(join(bundledDir, fileName), 'utf8'), slugs[slug]);
        if (!record) continue;
        slugs[slug] = record;
        changed = true;
      } catch (error) {
        debug(`[prompts] Failed to seed default memory: ${slug}`, error);
      }
    }
    if (changed) atomicWriteFileSync(markerPath, JSON.stringify({ slugs }, null, 2));
  } catch (error) {
    debug('[prompts] Failed to seed default memories', error);
  }
}
