import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { reportError } from '../logging/error-reporter';
import { getBundledAssetsDir } from '../paths/bundled-assets';

/** Texts by file name. */
export type ResourceSet = ReadonlyMap<string, string>;

function listFiles(name: string, folder: string): string[] {
  if (!existsSync(folder)) return [];
  try {
    return readdirSync(folder);
  } catch {
    console.warn(`[${name}] Could not read assets dir: ${folder}`);
    return [];
  }
}

/** Reads one of the application's resource folders. A file that cannot be read is reported and left out. */
export function loadResourceSet(name: 'docs' | 'changelog', extension = ''): ResourceSet {
  const folder = getBundledAssetsDir(name) ?? join(process.cwd(), 'resources', name);
  const texts = new Map<string, string>();
  for (const fileName of listFiles(name, folder).filter((file) => file.endsWith(extension))) {
    try {
      texts.set(fileName, readFileSync(join(folder, fileName), 'utf8'));
    } catch (error) {
      reportError(error, { 'error.type': `${name}_load_failed`, 'file.name': fileName });
    }
  }
  return texts;
}

/** Replaces files of the same name and leaves the user's own alone. */
export function writeResourceSet(texts: ResourceSet, folder: string): void {
  mkdirSync(folder, { recursive: true });
  for (const [fileName, text] of texts) writeFileSync(join(folder, fileName), text);
}
