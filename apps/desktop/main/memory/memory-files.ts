import { existsSync, readdirSync, readFileSync, unlinkSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import {
  describeMemoryFile,
  MEMORY_INDEX_FILE,
  type MemoryFileDescriptor,
  type MemoryListEntry,
} from '@ostral/core/memory/memory-file';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { parseFrontmatter } from './memory-front-matter';

export const getMemoryIndexPath = (): string => join(getMemoryDir(), MEMORY_INDEX_FILE);

function readFields({ path, format }: MemoryFileDescriptor): Partial<Record<string, string>> {
  try {
    return format === 'markdown' ? parseFrontmatter(readFileSync(path, 'utf8')) : {};
  } catch {
    return {};
  }
}

function listNames(): string[] {
  try {
    return readdirSync(getMemoryDir());
  } catch {
    return [];
  }
}

/** The index first, then the other files by name. */
export function listMemoryFiles(): MemoryListEntry[] {
  const isIndex = (name: string) => Number(name === MEMORY_INDEX_FILE);
  return listNames()
    .sort((a, b) => isIndex(b) - isIndex(a) || a.localeCompare(b))
    .flatMap((filename) => describeMemoryFile(filename, join(getMemoryDir(), filename)) ?? [])
    .map((file) => {
      const { name = file.defaultName, description, type, icon } = readFields(file);
      return { ...file, name, description, type, icon };
    });
}

/** Removes the file and the index lines that link to it. */
export function deleteMemoryFile(path: string): void {
  unlinkSync(path);
  const indexPath = getMemoryIndexPath();
  if (!existsSync(indexPath)) return;

  const link = relative(getMemoryDir(), path).replaceAll(sep, '/');
  const lines = readFileSync(indexPath, 'utf8').split('\n');
  const kept = lines.filter((line) => !line.includes(`(${link})`) && !line.includes(`(./${link})`));
  if (kept.length < lines.length) atomicWriteFileSync(indexPath, kept.join('\n'));
}
