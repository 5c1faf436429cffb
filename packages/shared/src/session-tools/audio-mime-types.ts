/*
 * Maps the extension of an audio file to its MIME type.
 */
import { extname } from 'node:path';

export const AUDIO_MIME_TYPES: Readonly<Record<string, string>> = {
  '.ogg': 'audio/ogg',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.m4a': 'audio/mp4',
  '.caf': 'audio/x-caf',
  '.webm': 'audio/webm',
  '.flac': 'audio/flac',
  '.aac': 'audio/aac',
  '.amr': 'audio/amr',
  '.opus': 'audio/opus',
  '.mp4': 'audio/mp4',
  '.wma': 'audio/x-ms-wma',
};

export function mimeFromPath(path: string): string {
  // "Memo.MP3" gives ".mp3" and so "audio/mpeg"; an unlisted or absent extension gets the general
  // type.
  return AUDIO_MIME_TYPES[extname(path).toLowerCase()] ?? 'audio/octet-stream';
}
