/** The index that every session loads. */
export const MEMORY_INDEX_FILE = 'MEMORY.md';

export type MemoryFileFormat = 'markdown' | 'jsonl';

export interface MemoryFileCapabilities {
  canEdit: boolean;
  /** Renaming changes the display name in the front matter, never the file name. */
  canRename: boolean;
  canDelete: boolean;
  canChangeIcon: boolean;
}

export interface MemoryFileDescriptor {
  filename: string;
  path: string;
  format: MemoryFileFormat;
  capabilities: MemoryFileCapabilities;
  defaultName: string;
}

export interface MemoryListEntry extends MemoryFileDescriptor {
  name: string;
  description?: string;
  type?: string;
  icon?: string;
  /** Of a Markdown file, after the front matter. */
  content?: string;
}

function getMemoryFileFormat(filename: string): MemoryFileFormat | null {
  if (filename.endsWith('.md')) return 'markdown';
  return filename.endsWith('.jsonl') ? 'jsonl' : null;
}

function buildMemoryFileCapabilities(filename: string, format: MemoryFileFormat): MemoryFileCapabilities {
  const isMarkdown = format === 'markdown';
  const hasOwnLook = isMarkdown && filename !== MEMORY_INDEX_FILE;
  return { canEdit: isMarkdown, canRename: hasOwnLook, canDelete: isMarkdown, canChangeIcon: hasOwnLook };
}

export function defaultMemoryName(filename: string): string {
  return filename.replace(/\.(md|jsonl)$/, '');
}

/** Null for a file that is no memory, such as the application's own markers. */
export function describeMemoryFile(filename: string, path: string): MemoryFileDescriptor | null {
  const format = getMemoryFileFormat(filename);
  if (!format) return null;
  const capabilities = buildMemoryFileCapabilities(filename, format);
  return { filename, path, format, capabilities, defaultName: defaultMemoryName(filename) };
}
