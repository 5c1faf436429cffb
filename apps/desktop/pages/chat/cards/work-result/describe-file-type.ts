/*
 * Gives a file path a label, an icon and a colour, judged by its extension alone and not by the
 * file's content. describeFileType walks FILE_TYPES and builds a muted look from the extension
 * when no set holds it.
 */
import {
  AUDIO_EXTENSIONS,
  getFileExtension,
  IMAGE_EXTENSIONS,
  MARKDOWN_EXTENSIONS,
  OFFICE_DOCUMENT_EXTENSIONS,
  PDF_EXTENSIONS,
  SPREADSHEET_EXTENSIONS,
  VIDEO_EXTENSIONS,
} from '@ostral/core/files/file-extensions';
import {
  File,
  FileSpreadsheet,
  FileText,
  Film,
  Globe,
  Image,
  type LucideIcon,
  Music,
  Presentation,
} from 'lucide-react';

interface FileTypeLook {
  label: string;
  icon: LucideIcon;
  /**
   * A complete Tailwind class name. Tailwind finds classes by scanning the source, so one pieced
   * together at run time would get no styles.
   */
  colorClass: string;
}

// People know file types by their colours, so these do not follow the theme. The first match counts.
const FILE_TYPES: [ReadonlySet<string>, FileTypeLook][] = [
  [PDF_EXTENSIONS, { label: 'PDF', icon: FileText, colorClass: 'text-rose-500' }],
  [SPREADSHEET_EXTENSIONS, { label: 'Spreadsheet', icon: FileSpreadsheet, colorClass: 'text-emerald-600' }],
  [
    new Set(['pptx', 'ppt', 'key']),
    { label: 'Presentation', icon: Presentation, colorClass: 'text-orange-500' },
  ],
  [OFFICE_DOCUMENT_EXTENSIONS, { label: 'Document', icon: FileText, colorClass: 'text-blue-500' }],
  [MARKDOWN_EXTENSIONS, { label: 'Markdown', icon: FileText, colorClass: 'text-sky-500' }],
  [new Set(['html', 'htm']), { label: 'Web page', icon: Globe, colorClass: 'text-sky-500' }],
  [IMAGE_EXTENSIONS, { label: 'Image', icon: Image, colorClass: 'text-violet-500' }],
  [VIDEO_EXTENSIONS, { label: 'Video', icon: Film, colorClass: 'text-fuchsia-500' }],
  [AUDIO_EXTENSIONS, { label: 'Audio', icon: Music, colorClass: 'text-pink-500' }],
];

export function describeFileType(path: string): FileTypeLook {
  const extension = getFileExtension(path);
  // The match is exact, and the sets written out here hold lower-case extensions without a dot, so
  // the extension has to come in that form.
  const known = FILE_TYPES.find(([extensions]) => extensions.has(extension));
  // An unlisted "xyz" gives "XYZ file", and a path without an extension gives "File".
  return (
    known?.[1] ?? {
      label: extension ? `${extension.toUpperCase()} file` : 'File',
      icon: File,
      colorClass: 'text-muted-foreground',
    }
  );
}
