import {
  AUDIO_EXTENSIONS,
  getFileExtension,
  IMAGE_EXTENSIONS,
  JSON_EXTENSIONS,
  JSON_LINES_EXTENSIONS,
  MARKDOWN_EXTENSIONS,
  OFFICE_DOCUMENT_EXTENSIONS,
  PDF_EXTENSIONS,
  PREVIEWABLE_IMAGE_EXTENSIONS,
  PREVIEWABLE_VIDEO_EXTENSIONS,
  SPREADSHEET_EXTENSIONS,
  VIDEO_EXTENSIONS,
} from './file-extensions';

export type FilePreviewType = 'image' | 'pdf' | 'video' | 'code' | 'markdown' | 'json' | 'text' | 'csv';

const CODE_EXTENSIONS =
  'ts tsx js jsx mjs cjs py rb rs go java kt swift c h cpp hpp cs php lua r sh bash zsh ps1 sql graphql css scss less vue svelte xml yaml yml toml ini diff patch';

const PREVIEWS: [FilePreviewType, Iterable<string>][] = [
  ['image', PREVIEWABLE_IMAGE_EXTENSIONS],
  ['pdf', PDF_EXTENSIONS],
  ['video', PREVIEWABLE_VIDEO_EXTENSIONS],
  ['markdown', MARKDOWN_EXTENSIONS],
  ['json', JSON_EXTENSIONS],
  ['csv', ['csv', 'tsv']],
  ['code', CODE_EXTENSIONS.split(' ')],
  ['text', ['txt', 'log', 'conf', 'cfg', ...JSON_LINES_EXTENSIONS]],
];

const PREVIEW_BY_EXTENSION = new Map(
  PREVIEWS.flatMap(([type, extensions]) => [...extensions].map((extension) => [extension, type] as const)),
);

/** Every extension that marks a path as a file, whether or not the application can preview it. */
export const KNOWN_FILE_EXTENSIONS: ReadonlySet<string> = new Set([
  ...PREVIEW_BY_EXTENSION.keys(),
  ...IMAGE_EXTENSIONS,
  ...VIDEO_EXTENSIONS,
  ...AUDIO_EXTENSIONS,
  ...SPREADSHEET_EXTENSIONS,
  ...OFFICE_DOCUMENT_EXTENSIONS,
  'html',
  'htm',
  'zip',
  'eml',
  'ics',
]);

/** The preview that a file gets inside the application, or null when it opens in another one. */
export function classifyFile(path: string): FilePreviewType | null {
  return PREVIEW_BY_EXTENSION.get(getFileExtension(path)) ?? null;
}
