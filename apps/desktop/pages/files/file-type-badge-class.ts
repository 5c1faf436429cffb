/*
 * Chooses the Tailwind classes that colour a file's badge. The attachment type settles images and
 * PDFs, then the extension is looked up in a table, and what remains is slate for text or muted
 * for the rest.
 */
import {
  AUDIO_EXTENSIONS,
  JSON_EXTENSIONS,
  JSON_LINES_EXTENSIONS,
  MARKDOWN_EXTENSIONS,
  SPREADSHEET_EXTENSIONS,
  VIDEO_EXTENSIONS,
} from '@ostral/core/files/file-extensions';
import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { fileExtension } from './file-record';

// People know file types by their colours, so these do not follow the theme.
const BY_EXTENSION: [string[], string][] = [
  [[...SPREADSHEET_EXTENSIONS], 'bg-emerald-500/15 text-emerald-700 dark:text-emerald-300'],
  [['docx', 'doc', 'rtf'], 'bg-blue-500/15 text-blue-700 dark:text-blue-300'],
  [['pptx', 'ppt'], 'bg-orange-500/15 text-orange-700 dark:text-orange-300'],
  [[...MARKDOWN_EXTENSIONS], 'bg-sky-500/15 text-sky-700 dark:text-sky-300'],
  [[...JSON_EXTENSIONS, ...JSON_LINES_EXTENSIONS], 'bg-amber-500/15 text-amber-700 dark:text-amber-300'],
  [[...VIDEO_EXTENSIONS], 'bg-fuchsia-500/15 text-fuchsia-700 dark:text-fuchsia-300'],
  [[...AUDIO_EXTENSIONS], 'bg-pink-500/15 text-pink-700 dark:text-pink-300'],
];

export function fileTypeBadgeClass(file: WorkspaceFileItem): string {
  if (file.attachmentType === 'image') return 'bg-violet-500/15 text-violet-600 dark:text-violet-300';
  if (file.attachmentType === 'pdf') return 'bg-rose-500/15 text-rose-600 dark:text-rose-300';
  const extension = fileExtension(file);
  // The first matching row wins, so the order of the rows counts if two lists share an extension.
  // The comparison is exact, so the table must spell extensions as fileExtension returns them,
  // without a dot.
  const match = BY_EXTENSION.find(([extensions]) => extensions.includes(extension));
  if (match) return match[1];
  return file.attachmentType === 'text'
    ? 'bg-slate-500/15 text-slate-700 dark:text-slate-300'
    : 'bg-muted text-muted-foreground';
}
