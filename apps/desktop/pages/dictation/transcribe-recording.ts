/*
 * Sends a recording over RPC and folds each outcome into a text or a message.
 */
import { NO_SPEECH_DETECTED_ERROR } from '@ostral/core/dictation/no-speech';
import { rpc } from '../bridge-client/requests';
import { toTranscriptionErrorMessage } from '../bridge-client/transcription-error';

/** Never rejects: a failure comes back as the sentence to show. */
export async function transcribeRecording(audio: Blob): Promise<{ text: string } | { errorMessage: string }> {
  // An empty recording is answered here without a request.
  if (audio.size === 0) return { errorMessage: NO_SPEECH_DETECTED_ERROR };
  try {
    const audioBuffer = new Uint8Array(await audio.arrayBuffer());
    const { text } = await rpc('config.transcribeDictation', {
      audioBuffer,
      mimeType: audio.type || 'audio/webm',
    });
    // A blank transcript counts as no speech; otherwise the text is returned untrimmed.
    return text.trim() ? { text } : { errorMessage: NO_SPEECH_DETECTED_ERROR };
  } catch (error) {
    return { errorMessage: toTranscriptionErrorMessage(error) };
  }
}
