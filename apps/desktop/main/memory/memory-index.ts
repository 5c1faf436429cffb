import { existsSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { MEMORY_INDEX_FILE } from '@ostral/core/memory/memory-file';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { readMemoryText } from './read-memory-text';

export const getMemoryIndexPath = (): string => join(getMemoryDir(), MEMORY_INDEX_FILE);

function readIndex(): string {
  return existsSync(getMemoryIndexPath()) ? readMemoryText(getMemoryIndexPath()) : '';
}

const targetOf = (path: string) => relative(getMemoryDir(), path).replaceAll(sep, '/');

const LINK = /\[((?:[^[\]\\]|\\.)*)\]\((?:\.\/)?([^()]+)\)/g;

const toLabel = (name: string) => `[${name.replace(/[[\]\\]/g, '\\$&')}]`;

/** What the index calls the memories that it leads to, by their place in the folder. The first link to one counts. */
export function readIndexNames(): Map<string, string> {
  try {
    const links = [...readIndex().matchAll(LINK)].reverse();
    return new Map(
      links.map(([, label = '', target = '']) => [target, label.replace(/\\(.)/g, '$1').trim()]),
    );
  } catch {
    return new Map();
  }
}

/** The agent opens a memory only when a line of the index leads to it. */
export function addToIndex(path: string, name: string): void {
  const text = readIndex();
  const lineBreak = text.includes('\r\n') ? '\r\n' : '\n';
  const line = `- ${toLabel(name)}(${targetOf(path)})${lineBreak}`;
  atomicWriteFileSync(getMemoryIndexPath(), (text.trim() && text.trimEnd() + lineBreak) + line);
}

/** A memory that the user has taken out of the index stays out. */
export function renameInIndex(path: string, name: string): void {
  const text = readIndex();
  const link = [...text.matchAll(LINK)].find(([, , target]) => target === targetOf(path));
  if (!link) return;
  const [, label = ''] = link;
  const end = link.index + label.length + '[]'.length;
  atomicWriteFileSync(getMemoryIndexPath(), text.slice(0, link.index) + toLabel(name) + text.slice(end));
}

export function dropFromIndex(path: string): void {
  const lines = readIndex().split('\n');
  const targets = [`(${targetOf(path)})`, `(./${targetOf(path)})`];
  const kept = lines.filter((line) => !targets.some((target) => line.includes(target)));
  if (kept.length < lines.length) atomicWriteFileSync(getMemoryIndexPath(), kept.join('\n'));
}
