/*
 * Uploads a recording to the backend and returns its transcript. The answer is read through a
 * lenient envelope, and a failed one becomes a single readable error, with silence reported in its
 * own sentence.
 */
import { egressClientTimeoutMs } from '@ostral/core/agent/egress-timeouts';
import { isNoSpeechLikeTranscriptionError, NO_SPEECH_DETECTED_ERROR } from '@ostral/core/dictation/no-speech';
import { z } from 'zod';
import type { BackendFetch } from '../backend/backend-fetch';

const FAILED = 'Dictation transcription failed';

/**
 * A missing or wrongly typed text becomes empty, so one bad field does not hide the rest of the
 * envelope.
 */
const text = z.string().catch('');
const envelopeSchema = z.object({
  ok: z.boolean().catch(false),
  data: z.object({ text }).catch({ text: '' }),
  error: z.object({ code: text, message: text }).optional().catch(undefined),
});

function readEnvelope(body: string): z.output<typeof envelopeSchema> | undefined {
  try {
    return envelopeSchema.parse(JSON.parse(body));
  } catch {
    // Covers bodies that are not JSON as well as JSON that is not an object.
    return undefined;
  }
}

function fileNameFor(mimeType: string): string {
  const type = mimeType.toLowerCase();
  if (/mp4|mpeg4/.test(type)) return 'dictation.mp4';
  // "audio/ogg;codecs=opus" gives dictation.ogg, and an unrecognised type falls back to webm.
  return `dictation.${['ogg', 'wav'].find((format) => type.includes(format)) ?? 'webm'}`;
}

function parseBackendError(status: number, body: string): string {
  const { ok, error } = readEnvelope(body) ?? {};
  if (ok) return `${FAILED} (${status}): ${body}`;
  // Without an envelope the raw body is searched for signs of silence.
  const isNoSpeech =
    error?.code === 'vendor/no-speech-detected' ||
    isNoSpeechLikeTranscriptionError(error ? error.message : body, status);
  return isNoSpeech
    ? NO_SPEECH_DETECTED_ERROR
    : `${FAILED} (${status}): ${error?.message || error?.code || body}`;
}

/** Rejects with the sentence that the page shows. */
export async function transcribeDictationAudioWithBackend(
  backendFetch: BackendFetch,
  audio: Uint8Array,
  mimeType: string,
): Promise<string> {
  const form = new FormData();
  form.set('file', new File([new Uint8Array(audio)], fileNameFor(mimeType), { type: mimeType }));
  const response = await backendFetch('/api/v1/egress/dictation/transcribe', {
    method: 'POST',
    body: form,
    signal: AbortSignal.timeout(egressClientTimeoutMs('dictation', audio.length)),
  });
  const body = await response.text();
  // An empty body is replaced by the status text, so the error still says something.
  if (!response.ok) throw new Error(parseBackendError(response.status, body || response.statusText));
  const envelope = readEnvelope(body);
  // A success status is not enough: the body must also be an envelope whose ok is true.
  if (!envelope?.ok) throw new Error(envelope?.error?.message || envelope?.error?.code || FAILED);
  return envelope.data.text;
}
