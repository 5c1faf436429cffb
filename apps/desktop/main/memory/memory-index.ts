import { existsSync, readFileSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { MEMORY_INDEX_FILE, type MemoryListEntry } from '@ostral/core/memory/memory-file';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { mainLog } from '@ostral/shared/logging/logger';

export const getMemoryIndexPath = (): string => join(getMemoryDir(), MEMORY_INDEX_FILE);

function readIndex(): string {
  return existsSync(getMemoryIndexPath()) ? readFileSync(getMemoryIndexPath(), 'utf8') : '';
}

function targetsFor(path: string): string[] {
  const target = relative(getMemoryDir(), path).replaceAll(sep, '/');
  return [`(${target})`, `(./${target})`];
}

function addLine(text: string, line: string): string {
  const lineBreak = text.includes('\r\n') ? '\r\n' : '\n';
  return (text.trim() && text.trimEnd() + lineBreak) + line + lineBreak;
}

/**
 * The agent opens a memory only when a line of the index leads to it. A line that is there gets the new name.
 * Never throws: the memory itself is saved, and the next start makes up for the line.
 */
export function listInIndex({ path, name, description }: MemoryListEntry): void {
  const label = `[${name.replace(/[[\]\\]/g, '\\$&')}`;
  const links = targetsFor(path).map((target) => `]${target}`);
  try {
    const text = readIndex();
    const position = Math.max(...links.map((link) => text.indexOf(link)));
    const edited =
      position === -1
        ? addLine(text, `- ${label}${links[0]}${description ? ` — ${description}` : ''}`)
        : text.slice(0, position).replace(/\[(?:[^[\]\\]|\\.)*$/, () => label) + text.slice(position);
    atomicWriteFileSync(getMemoryIndexPath(), edited);
  } catch (error) {
    mainLog.warn(`Could not list ${path} in the index of the memory`, error);
  }
}

/** The memories that no line leads to; none when the index cannot be read, as it is then left alone. */
export function missingFromIndex<File extends { path: string }>(files: readonly File[]): File[] {
  try {
    const text = readIndex();
    return files.filter(({ path }) => !targetsFor(path).some((target) => text.includes(target)));
  } catch {
    return [];
  }
}

export function dropFromIndex(path: string): void {
  const lines = readIndex().split('\n');
  const targets = targetsFor(path);
  const kept = lines.filter((line) => !targets.some((target) => line.includes(target)));
  if (kept.length < lines.length) atomicWriteFileSync(getMemoryIndexPath(), kept.join('\n'));
}
