/*
 * Packs the files of a session's folder, hidden and nested ones included, into a zip held in
 * memory. Files and subfolders that cannot be read are skipped.
 */
import { existsSync } from 'node:fs';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Zip, ZipDeflate } from 'fflate';
import { BUG_REPORT_PENDING_FILENAME } from './pending-upload';

/** Regular files only: a link could lead out of the session's folder. */
async function* readableFiles(dir: string, prefix = ''): AsyncGenerator<[name: string, bytes: Uint8Array]> {
  for (const entry of await readdir(dir, { withFileTypes: true }).catch(() => [])) {
    if (entry.name === BUG_REPORT_PENDING_FILENAME) continue;
    const path = join(dir, entry.name);
    // The prefix keeps the path inside the archive: table.csv in the folder data becomes
    // "data/table.csv", with a forward slash on every platform.
    if (entry.isDirectory()) yield* readableFiles(path, `${prefix}${entry.name}/`);
    const bytes = entry.isFile() ? await readFile(path).catch(() => undefined) : undefined;
    if (bytes) yield [prefix + entry.name, bytes];
  }
}

export async function buildSessionZipBuffer(sessionDir: string): Promise<Buffer<ArrayBuffer>> {
  // Needed because readableFiles treats a folder it cannot read as empty.
  if (!existsSync(sessionDir)) throw new Error(`Session directory not found: ${sessionDir}`);
  const chunks: Uint8Array[] = [];
  const zip = new Zip((error, chunk) => {
    if (error) throw error;
    chunks.push(chunk);
  });
  for await (const [name, bytes] of readableFiles(sessionDir)) {
    const file = new ZipDeflate(name);
    zip.add(file);
    file.push(bytes, true);
  }
  // Checked before zip.end(), which emits closing records even for an archive without files.
  if (chunks.length === 0)
    throw new Error(`Session directory is empty or disappeared during collection: ${sessionDir}`);
  zip.end();
  return Buffer.concat(chunks);
}
