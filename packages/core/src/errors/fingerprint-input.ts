import { getRootCauseMessage } from './cause-chain';

function normalizeFirstLine(message: string): string {
  const [line = ''] = message.split('\n', 1);
  return line
    .replace(/[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/gi, '<uuid>')
    .replace(/[a-z]:\\[^\s:]+/gi, '<path>')
    .replace(/\/[^\s:]+/g, '<path>')
    .replace(/\b\d+/g, '<n>');
}

/** A text that is the same for errors that differ only in ids, paths and numbers. */
export function computeFingerprintInput(error: Error): string {
  const rootCause = getRootCauseMessage(error);
  const causePart = rootCause ? `|${normalizeFirstLine(rootCause)}` : '';
  return `${error.name}:${normalizeFirstLine(error.message)}${causePart}`;
}
