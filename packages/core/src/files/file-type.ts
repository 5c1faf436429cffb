/*
 * Decides what kind of attachment a file is and which MIME type it carries. For a file whose bytes
 * are at hand, the MIME type is settled first, from the declaration, the bytes or the name, and
 * the kind then follows from it, with the name as fallback. The functions that take only a path
 * rely on its extension and the tables below.
 */
import type { FileAttachment, FileAttachmentType } from './file-attachment';
import { getFileExtension } from './file-extensions';
import { sniffMimeTypeFromBytes } from './sniff-mime-type';

const UNKNOWN_MIME_TYPE = 'application/octet-stream';

/**
 * Also decides what getFileType calls an image, so an entry added here changes the kind as well as
 * the MIME type.
 */
const IMAGE_MIME_TYPES = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['jfif', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['avif', 'image/avif'],
  ['bmp', 'image/bmp'],
  ['tiff', 'image/tiff'],
  ['tif', 'image/tiff'],
  ['ico', 'image/x-icon'],
  ['icns', 'image/x-icns'],
  ['heic', 'image/heic'],
  ['heif', 'image/heif'],
  ['svg', 'image/svg+xml'],
]);

const OFFICE_MIME_TYPES = new Map([
  ['docx', 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'],
  ['xlsx', 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'],
  ['pptx', 'application/vnd.openxmlformats-officedocument.presentationml.presentation'],
  ['doc', 'application/msword'],
  ['xls', 'application/vnd.ms-excel'],
  ['xlsm', 'application/vnd.ms-excel.sheet.macroEnabled.12'],
  ['xlsb', 'application/vnd.ms-excel.sheet.binary.macroEnabled.12'],
  ['ods', 'application/vnd.oasis.opendocument.spreadsheet'],
  ['ppt', 'application/vnd.ms-powerpoint'],
]);

/**
 * The list spans two lines, so it is split at any run of whitespace; a single space as separator
 * would leave a line break inside an entry.
 */
const PLAIN_TEXT_EXTENSIONS =
  `txt md json js ts tsx jsx py rb go rs java c cpp h css scss html xml yaml yml toml
  sh bash zsh fish sql graphql env gitignore dockerfile makefile csv log conf ini cfg`.split(/\s+/);

/**
 * Source code, CSV and JSON all become "text/plain" here.
 */
const MIME_TYPES = new Map<string, string>([
  ...IMAGE_MIME_TYPES,
  ...OFFICE_MIME_TYPES,
  ...PLAIN_TEXT_EXTENSIONS.map((extension) => [extension, 'text/plain'] as const),
  ['pdf', 'application/pdf'],
  ['rtf', 'application/rtf'],
]);

function extensionOf(filePath: string): string {
  // Without this, the dot in "C:\a.b\notes" would give the extension "b\notes".
  return getFileExtension(filePath.replaceAll('\\', '/'));
}

/** Whatever is not known to be binary is read as text. */
export function getFileType(filePath: string): FileAttachmentType {
  const extension = extensionOf(filePath);
  if (IMAGE_MIME_TYPES.has(extension)) return 'image';
  if (OFFICE_MIME_TYPES.has(extension)) return 'office';
  // An "rtf" file is in neither table above, so it counts as text although its MIME type is
  // "application/rtf".
  return extension === 'pdf' ? 'pdf' : 'text';
}

/** A program's own format, such as "image/vnd.adobe.photoshop", which cannot be drawn. The name tells of the others. */
const OWN_FORMAT = /^image\/(?:vnd\.|x-)/;

/** A type that is known beats the name's ending. */
export function attachmentTypeOf(mimeType: string, name: string): FileAttachmentType {
  // "image/x-icon" fails this test, but a name ending in ".ico" still makes it an image below. A
  // Photoshop file named "a.psd" ends up as text.
  if (mimeType.startsWith('image/') && !OWN_FORMAT.test(mimeType)) return 'image';
  return mimeType === 'application/pdf' ? 'pdf' : getFileType(name);
}

export function getMimeType(filePath: string): string {
  return MIME_TYPES.get(extensionOf(filePath)) ?? UNKNOWN_MIME_TYPE;
}

/** One rule for every way in which a file is attached. What the file was declared to be comes first. */
export function identifyFile(
  name: string,
  bytes: Uint8Array,
  declaredMimeType = '',
): Pick<FileAttachment, 'type' | 'mimeType'> {
  // An empty or generic type says nothing, and a program's own image format is better judged by
  // bytes and name.
  const isDeclared =
    !['', UNKNOWN_MIME_TYPE].includes(declaredMimeType) && !OWN_FORMAT.test(declaredMimeType);
  // The bytes are looked at only when the declaration does not count. PNG bytes named "scan.pdf"
  // with no declared type give "image/png", and so the kind "image".
  const mimeType = isDeclared ? declaredMimeType : (sniffMimeTypeFromBytes(bytes) ?? getMimeType(name));
  return { type: attachmentTypeOf(mimeType, name), mimeType };
}
