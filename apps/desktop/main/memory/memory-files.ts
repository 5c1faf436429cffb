import { readdirSync, readFileSync, unlinkSync } from 'node:fs';
import { join } from 'node:path';
import {
  describeMemoryFile,
  MEMORY_INDEX_FILE,
  type MemoryFileDescriptor,
  type MemoryListEntry,
} from '@ostral/core/memory/memory-file';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { parseFrontmatter } from './memory-front-matter';
import { dropFromIndex, listInIndex, missingFromIndex } from './memory-index';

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

export function describeMemory(file: MemoryFileDescriptor): MemoryListEntry {
  const { name = file.defaultName, description, type, icon } = readFields(file);
  return { ...file, name, description, type, icon };
}

/** The index first, then the other files by name. */
export function listMemoryFiles(): MemoryListEntry[] {
  const isIndex = (name: string) => Number(name === MEMORY_INDEX_FILE);
  return listNames()
    .sort((a, b) => isIndex(b) - isIndex(a) || a.localeCompare(b))
    .flatMap((filename) => describeMemoryFile(filename, join(getMemoryDir(), filename)) ?? [])
    .map(describeMemory);
}

/** Removes the file and the index lines that link to it. */
export function deleteMemoryFile(path: string): void {
  unlinkSync(path);
  dropFromIndex(path);
}

/** The heartbeat alone reads its notes, and the agent is told of the contacts anyway. */
function isForIndex({ filename, format, name, defaultName }: MemoryListEntry): boolean {
  const isOwnNotes = filename.startsWith('heartbeat') && name === defaultName;
  return format === 'markdown' && !isOwnNotes && ![MEMORY_INDEX_FILE, 'contacts.md'].includes(filename);
}

/** Memories that came from elsewhere, such as another program, reach the agent too. */
export function completeMemoryIndex(): void {
  for (const file of missingFromIndex(listMemoryFiles().filter(isForIndex))) listInIndex(file);
}
