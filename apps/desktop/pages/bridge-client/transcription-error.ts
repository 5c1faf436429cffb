/*
 * Turns a failed transcription into a message for the user, without the wrappers that the call
 * added.
 */
import { isNoSpeechLikeTranscriptionError, NO_SPEECH_DETECTED_ERROR } from '@ostral/core/dictation/no-speech';
import { getUserErrorMessage, isBridgeCallMessage } from './errors';

/**
 * `Error invoking remote method 'ipc': Quota used up` is cut to `Quota used up`.
 */
const HANDLER_PREFIX = /^Error invoking remote method\s*(['"]).*?\1:?[\s-]*/i;

export function toTranscriptionErrorMessage(error: unknown): string {
  const raw = getUserErrorMessage(error).trim();
  const message = raw.replace(HANDLER_PREFIX, '').trim() || raw || 'Unknown transcription error';
  if (isNoSpeechLikeTranscriptionError(message)) return NO_SPEECH_DETECTED_ERROR;
  return isBridgeCallMessage(message) ? 'Transcription failed. Please try again.' : message;
}
