import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

export interface MemoryDocument {
  fileName: string;
  text: string;
}

/** The Markdown files of a folder in name order, without those that cannot be read. */
export function readMemoryDocuments(dir: string): MemoryDocument[] {
  let names: string[];
  try {
    names = readdirSync(dir).filter((name) => name.endsWith('.md'));
  } catch {
    return [];
  }
  return names.sort().flatMap((fileName) => {
    try {
      return { fileName, text: readFileSync(join(dir, fileName), 'utf8') };
    } catch {
      return [];
    }
  });
}
