/*
 * Sorts attachments into kinds, whose labels are both shown to the user and used to choose an
 * icon.
 */
import { getFileExtension, SPREADSHEET_EXTENSIONS } from '@ostral/core/files/file-extensions';
import { FileImage, FileSpreadsheet, FileText, Presentation } from 'lucide-react';

export interface AttachmentKind {
  type: string;
  mimeType: string;
  name: string;
}

export function isImageAttachment({ type, mimeType }: Omit<AttachmentKind, 'name'>): boolean {
  return type === 'image' || mimeType.startsWith('image/');
}

/**
 * The type and MIME type come before the name's extension, so a picture named "scan.pdf" is still
 * an "Image".
 */
export function attachmentKindLabel(attachment: AttachmentKind): string {
  if (isImageAttachment(attachment)) return 'Image';
  if (attachment.type === 'pdf') return 'PDF';
  const extension = getFileExtension(attachment.name);
  if (/^docx?$/.test(extension)) return 'Document';
  if (SPREADSHEET_EXTENSIONS.has(extension)) return 'Spreadsheet';
  if (/^pptx?$/.test(extension)) return 'Presentation';
  // An unknown extension is its own label, "zip" giving "ZIP"; without one it is "File".
  return extension === 'txt' ? 'Text' : extension.toUpperCase() || 'File';
}

/**
 * Keyed by the labels of attachmentKindLabel. A label changed there but not here would fall back
 * to FileText.
 */
const ICONS = new Map([
  ['Image', FileImage],
  ['Spreadsheet', FileSpreadsheet],
  ['Presentation', Presentation],
]);

export function AttachmentTypeIcon({
  attachment,
  className,
}: {
  attachment: AttachmentKind;
  className?: string;
}) {
  const Icon = ICONS.get(attachmentKindLabel(attachment)) ?? FileText;
  return <Icon className={className} />;
}
