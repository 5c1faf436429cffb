/*
 * Narrows and groups a list of workspace files: by type, by the words of a search, and by the
 * period in which they were attached. The functions work independently of each other and keep the
 * order of the list they get, on which the order of the periods rests. A file's type is not stored
 * but worked out on each call from its source, attachment type and extension.
 */
import {
  AUDIO_EXTENSIONS,
  MARKDOWN_EXTENSIONS,
  OFFICE_DOCUMENT_EXTENSIONS,
  SPREADSHEET_EXTENSIONS,
  VIDEO_EXTENSIONS,
} from '@ostral/core/files/file-extensions';
import { folderLabel } from '@ostral/core/files/folder-label';
import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { wordFilter } from '@ostral/core/text/typed-pattern';
import { differenceInCalendarDays, format } from 'date-fns';
import { fileNameOf } from '../rich-content/code/content-language';
import { fileExtension, isLink, ownPath, sessionLabel } from './file-record';

/** In the order of the filter menu. */
export const FILE_TYPES = [
  { type: 'all', label: 'All types' },
  { type: 'documents', label: 'Documents' },
  { type: 'spreadsheets', label: 'Spreadsheets' },
  { type: 'pdfs', label: 'PDFs' },
  { type: 'images', label: 'Images' },
  { type: 'media', label: 'Audio and video' },
  { type: 'text', label: 'Code and text' },
  { type: 'links', label: 'Links' },
  { type: 'other', label: 'Other' },
] as const;

/**
 * Drawn from the list above, so a type added there is accepted here too. It includes "all", which
 * is a choice in the menu and not a result of fileTypeOf.
 */
export type FileTypeChoice = (typeof FILE_TYPES)[number]['type'];

/**
 * The first match wins, so the order matters. A link stays a link whatever its name ends in, and
 * an image or PDF attachment is settled before its extension is looked at. "text" comes last, so a
 * Markdown file attached as text counts as a document.
 */
function fileTypeOf(file: WorkspaceFileItem): FileTypeChoice {
  if (isLink(file)) return 'links';
  if (file.attachmentType === 'image') return 'images';
  if (file.attachmentType === 'pdf') return 'pdfs';
  const extension = fileExtension(file);
  if (SPREADSHEET_EXTENSIONS.has(extension)) return 'spreadsheets';
  if (OFFICE_DOCUMENT_EXTENSIONS.has(extension) || MARKDOWN_EXTENSIONS.has(extension)) return 'documents';
  if (AUDIO_EXTENSIONS.has(extension) || VIDEO_EXTENSIONS.has(extension)) return 'media';
  return file.attachmentType === 'text' ? 'text' : 'other';
}

/**
 * For "all" the caller gets the very array it passed, not a copy.
 */
export function filesOfType(files: WorkspaceFileItem[], type: FileTypeChoice): WorkspaceFileItem[] {
  return type === 'all' ? files : files.filter((file) => fileTypeOf(file) === type);
}

/**
 * Further words under which a search finds a file: "uploaded" matches the attached ones. The
 * Record type demands an entry for each source.
 */
const SOURCE_WORDS: Record<WorkspaceFileItem['source'], string> = {
  attached: 'attached attachment uploaded',
  work_result_file: 'created result',
  work_result_link: 'link result',
};

/** A result stands under its title, and the user may know it by the name that it has in its folder. */
const nameInFolder = ({ source, originalPath, storedPath = '' }: WorkspaceFileItem) =>
  source === 'work_result_file' ? fileNameOf(originalPath ?? storedPath) : '';

/** Keeps the files in whose name, folder, summary, chat or source every word of the search occurs. */
export function searchFiles(
  files: WorkspaceFileItem[],
  search: string,
  homeDir: string | null,
): WorkspaceFileItem[] {
  // Built once from the search, then applied to the fields of each file.
  const isFound = wordFilter(search);
  return files.filter((file) =>
    isFound(
      file.name,
      nameInFolder(file),
      folderLabel(ownPath(file), homeDir),
      file.summary,
      sessionLabel(file),
      SOURCE_WORDS[file.source],
      file.serviceLabel,
      file.url,
    ),
  );
}

/**
 * Counts calendar days, not spans of 24 hours: at 01:00, a file from 23:00 the evening before is
 * under "Yesterday". A time later than now gives zero or less and falls under "Today". Day 7 still
 * belongs to "Previous 7 days", day 8 to "Previous 30 days", and from day 31 on the label is the
 * month with its year.
 */
function periodLabel(time: number, now: number): string {
  const days = differenceInCalendarDays(now, time);
  if (days <= 0) return 'Today';
  if (days === 1) return 'Yesterday';
  if (days <= 7) return 'Previous 7 days';
  return days <= 30 ? 'Previous 30 days' : format(time, 'MMMM yyyy');
}

/** Divides a list, newest first, into periods by their labels. */
export function sectionsByPeriod(files: WorkspaceFileItem[], now: number): [string, WorkspaceFileItem[]][] {
  // A Map keeps its keys in the order in which they first occur, so the periods run from newest to
  // oldest only if the files do. An empty list gives no sections.
  return [...Map.groupBy(files, (file) => periodLabel(file.attachedAt, now))];
}
