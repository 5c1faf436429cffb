import { getUserErrorMessage, isBridgeCallMessage } from './errors';

export const NO_SPEECH_MESSAGE = 'No speech detected. Please try again.';

const HANDLER_PREFIX = /^Error invoking remote method\s*(['"]).*?\1:?[\s-]*/i;

/** Each entry lists words that together mean the recording held no speech. */
const NO_SPEECH_SIGNS = [
  ['invalid_audio'],
  ['no speech'],
  ['silence'],
  ['too short'],
  ['too_short'],
  ['audio', 'corrupted'],
  ['minimum', 'duration'],
];

export function toTranscriptionErrorMessage(error: unknown): string {
  const raw = getUserErrorMessage(error).trim();
  const message = raw.replace(HANDLER_PREFIX, '').trim() || raw || 'Unknown transcription error';
  const lowered = message.toLowerCase();
  if (NO_SPEECH_SIGNS.some((words) => words.every((word) => lowered.includes(word))))
    return NO_SPEECH_MESSAGE;
  return isBridgeCallMessage(message) ? 'Transcription failed. Please try again.' : message;
}
