/*
 * Sorts the files of a workspace by extension alone, without reading them: whether one is meant
 * for the user, what kind of attachment it is, and its MIME type. The three answers come from
 * separate tables, so a new extension may have to be added to more than one. An "mkv" file, for
 * example, is a deliverable but has the kind "unknown" and the generic MIME type.
 */
import {
  AUDIO_EXTENSIONS,
  getFileExtension,
  IMAGE_EXTENSIONS,
  JSON_EXTENSIONS,
  JSON_LINES_EXTENSIONS,
  MARKDOWN_EXTENSIONS,
  OFFICE_DOCUMENT_EXTENSIONS,
  SPREADSHEET_EXTENSIONS,
  VIDEO_EXTENSIONS,
} from './file-extensions';
import type { WorkspaceFileItem } from './workspace-file-item';

/**
 * Shared by the deliverable and the text sets, so that Markdown and JSON files count as both.
 */
const STRUCTURED_TEXT = [...MARKDOWN_EXTENSIONS, ...JSON_EXTENSIONS, ...JSON_LINES_EXTENSIONS];
/**
 * Scripts such as "py" or "sh" are left out on purpose of the check below, while "csv" comes in
 * with the spreadsheets.
 */
const DELIVERABLE = new Set([
  ...SPREADSHEET_EXTENSIONS,
  ...OFFICE_DOCUMENT_EXTENSIONS,
  ...IMAGE_EXTENSIONS,
  ...VIDEO_EXTENSIONS,
  ...AUDIO_EXTENSIONS,
  ...STRUCTURED_TEXT,
  'pdf',
  'html',
  'txt',
]);
const OFFICE = new Set([...OFFICE_DOCUMENT_EXTENSIONS, ...SPREADSHEET_EXTENSIONS]);
/**
 * Overlaps with the office set in "csv" and "tsv", which are spreadsheets too.
 */
const TEXT = new Set([
  ...STRUCTURED_TEXT,
  ...'txt log csv tsv yaml yml xml html css js jsx ts tsx py rb go rs sh bash'.split(' '),
]);

/**
 * More specific than a plain text type for everything readable: "csv" is "text/csv" here.
 */
const MIME_TYPES = new Map(
  Object.entries({
    pdf: 'application/pdf',
    doc: 'application/msword',
    docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
    xls: 'application/vnd.ms-excel',
    xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
    ppt: 'application/vnd.ms-powerpoint',
    pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
    csv: 'text/csv',
    tsv: 'text/tab-separated-values',
    txt: 'text/plain',
    md: 'text/markdown',
    json: 'application/json',
    jsonl: 'application/x-ndjson',
    ndjson: 'application/x-ndjson',
    yaml: 'application/x-yaml',
    yml: 'application/x-yaml',
    xml: 'application/xml',
    html: 'text/html',
    css: 'text/css',
    js: 'application/javascript',
    ts: 'application/typescript',
    tsx: 'application/typescript',
    png: 'image/png',
    jpg: 'image/jpeg',
    jpeg: 'image/jpeg',
    gif: 'image/gif',
    webp: 'image/webp',
    svg: 'image/svg+xml',
    mp4: 'video/mp4',
    mov: 'video/quicktime',
    webm: 'video/webm',
    m4v: 'video/x-m4v',
    mp3: 'audio/mpeg',
    wav: 'audio/wav',
    m4a: 'audio/mp4',
    flac: 'audio/flac',
    ogg: 'audio/ogg',
  }),
);

/** Whether a file that the agent wrote is something for the user, as opposed to a script or a scratch file. */
export function isDeliverablePath(path: string): boolean {
  return DELIVERABLE.has(getFileExtension(path));
}

export function attachmentTypeFromPath(path: string): WorkspaceFileItem['attachmentType'] {
  const extension = getFileExtension(path);
  if (IMAGE_EXTENSIONS.has(extension)) return 'image';
  if (extension === 'pdf') return 'pdf';
  // Has to come before the office check, or "csv" and "tsv" would turn from text into office
  // files. Audio and video match none of the checks and end as "unknown".
  if (TEXT.has(extension)) return 'text';
  return OFFICE.has(extension) ? 'office' : 'unknown';
}

export function mimeTypeFromPath(path: string): string {
  // Extensions that other sets know but this table lacks, such as "heic" or "ods", get the generic
  // type.
  return MIME_TYPES.get(getFileExtension(path)) ?? 'application/octet-stream';
}
