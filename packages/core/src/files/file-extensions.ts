/**
 * Groups file extensions by kind, in one place for the modules that classify paths, and takes the
 * extension from a path in the form in which the sets hold it. Members must be in lower case and
 * without a dot, or no lookup will match them.
 */
function extensions(...members: string[]): ReadonlySet<string> {
  return new Set(members);
}

export const PREVIEWABLE_IMAGE_EXTENSIONS = extensions(
  'png',
  'jpg',
  'jpeg',
  'gif',
  'webp',
  'svg',
  'bmp',
  'ico',
  'avif',
);
/**
 * Built from the previewable set, so that an image type added there counts as an image here too.
 */
export const IMAGE_EXTENSIONS = extensions(...PREVIEWABLE_IMAGE_EXTENSIONS, 'heic', 'heif', 'tiff');
export const PREVIEWABLE_VIDEO_EXTENSIONS = extensions('mp4', 'mov', 'webm', 'm4v');
export const VIDEO_EXTENSIONS = extensions(...PREVIEWABLE_VIDEO_EXTENSIONS, 'mkv');
export const AUDIO_EXTENSIONS = extensions('mp3', 'wav', 'm4a', 'flac', 'ogg');
export const SPREADSHEET_EXTENSIONS = extensions(
  'xlsx',
  'xlsm',
  'xlsb',
  'xls',
  'ods',
  'csv',
  'tsv',
  'numbers',
);
export const OFFICE_DOCUMENT_EXTENSIONS = extensions('docx', 'doc', 'pptx', 'ppt', 'rtf', 'pages', 'key');
export const PDF_EXTENSIONS = extensions('pdf');
export const MARKDOWN_EXTENSIONS = extensions('md', 'mdx');
export const JSON_EXTENSIONS = extensions('json', 'jsonc', 'json5');
export const JSON_LINES_EXTENSIONS = extensions('jsonl', 'ndjson');

/** In lower case and without the dot. Empty for a name that has none, such as ".env". */
export function getFileExtension(filePath: string): string {
  // Only "/" separates folders here, so a caller with Windows paths has to convert them first.
  const name = filePath.slice(filePath.lastIndexOf('/') + 1);
  const dot = name.lastIndexOf('.');
  // Above 0 rather than -1, so that a leading dot starts a name and not an extension. "a.tar.GZ"
  // gives "gz".
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : '';
}
