import { readdirSync, unlinkSync } from 'node:fs';
import { join } from 'node:path';
import {
  describeMemoryFile,
  MEMORY_INDEX_FILE,
  type MemoryFileDescriptor,
  type MemoryListEntry,
} from '@ostral/core/memory/memory-file';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { parseFrontmatter, stripFrontmatter } from './memory-front-matter';
import { dropFromIndex, readIndexNames } from './memory-index';
import { readMemoryText } from './read-memory-text';

function readFields({ path, format }: MemoryFileDescriptor): Partial<Record<string, string>> {
  try {
    const text = format === 'markdown' ? readMemoryText(path) : undefined;
    return text === undefined ? {} : { ...parseFrontmatter(text), content: stripFrontmatter(text) };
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

/** A memory's name is what its link in the index says, else what its file says, else the file's name. */
function describeMemory(file: MemoryFileDescriptor, indexNames: Map<string, string>): MemoryListEntry {
  const { name, description, type, icon, content } = readFields(file);
  const shownName = indexNames.get(file.filename) || name || heartbeatNotesName(file) || file.defaultName;
  return { ...file, name: shownName, description, type, icon, content };
}

/** The index first, then the other files by name. */
export function listMemoryFiles(): MemoryListEntry[] {
  const isIndex = (name: string) => Number(name === MEMORY_INDEX_FILE);
  const indexNames = readIndexNames();
  return listNames()
    .sort((a, b) => isIndex(b) - isIndex(a) || a.localeCompare(b))
    .flatMap((filename) => describeMemoryFile(filename, join(getMemoryDir(), filename)) ?? [])
    .map((file) => describeMemory(file, indexNames));
}

/** Removes the file and the index lines that link to it. */
export function deleteMemoryFile(path: string): void {
  unlinkSync(path);
  dropFromIndex(path);
}
