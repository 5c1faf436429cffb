import { readdirSync, readFileSync, unlinkSync } from 'node:fs';
import { join } from 'node:path';
import {
  describeMemoryFile,
  MEMORY_INDEX_FILE,
  type MemoryFileDescriptor,
  type MemoryListEntry,
} from '@ostral/core/memory/memory-file';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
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

/** The heartbeat's own notes, whose file name holds the id of a workspace. */
function heartbeatNotesName({ filename }: MemoryFileDescriptor): string | undefined {
  const [match, workspaceId] = /^heartbeat(?:-(.+))?\.md$/.exec(filename) ?? [];
  if (!match) return undefined;
  const workspace = getWorkspaces().find(({ id }) => id === workspaceId);
  return workspace ? `Heartbeat notes (${workspace.name})` : 'Heartbeat notes';
}

/** The engine names a memory that the agent has written like a file: "writing-style". */
function spellOut(name: string): string {
  if (!/^[\p{Ll}\p{N}]+([-_][\p{Ll}\p{N}]+)*$/u.test(name)) return name;
  const words = name.replace(/[-_]/g, ' ');
  return words.charAt(0).toUpperCase() + words.slice(1);
}

export function describeMemory(file: MemoryFileDescriptor): MemoryListEntry {
  const { name, description, type, icon } = readFields(file);
  const shownName = spellOut(name ?? heartbeatNotesName(file) ?? file.defaultName);
  return { ...file, name: shownName, description, type, icon };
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
function isForIndex(file: MemoryListEntry): boolean {
  const { filename, format, name } = file;
  const isOwnNotes = name === heartbeatNotesName(file);
  return format === 'markdown' && !isOwnNotes && ![MEMORY_INDEX_FILE, 'contacts.md'].includes(filename);
}

/** Memories that came from elsewhere, such as another program, reach the agent too. */
export function completeMemoryIndex(): void {
  for (const file of missingFromIndex(listMemoryFiles().filter(isForIndex))) listInIndex(file);
}
