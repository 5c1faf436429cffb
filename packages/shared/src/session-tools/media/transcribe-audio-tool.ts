/*
 * Turns a local audio file into text through the backend's transcription service. The handler
 * finds and reads the file, posts it as a form and returns the trimmed transcript. A missing,
 * unreadable or empty file, a refusal and a blank transcript each become an error result with its
 * own message.
 */
import { tool } from '@ostral/claude-agent-sdk/tools';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isRecord } from '@ostral/core/json/is-record';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { z } from 'zod';
import { mimeFromPath } from '../audio-mime-types';
import { askEgressService, type EgressService } from '../egress-request';
import { findInputFile, readInputFile } from '../find-input-file';
import type { SessionToolScope } from '../tool-family';
import { errorResult, type ToolResult, textResult } from '../tool-result';

const TRANSCRIPTION: EgressService = {
  family: 'dictation',
  signedOut: 'Transcription requires managed backend authentication.',
  action: 'Transcription',
  target: 'transcription backend egress',
  refusal: 'Transcription failed',
};

const DESCRIPTION = `Transcribe speech from a local audio file to text using ElevenLabs Scribe.

Use it for local audio files, such as voice notes from Messages or downloaded audio.
Supports ogg, mp3, wav, m4a, caf, webm, flac, aac, amr, opus formats.

For voice notes of WhatsApp, Telegram, Instagram and LinkedIn, prefer that platform's "transcribe_voice_note" tool: it takes a single call and no download.

Give the absolute path, and optionally language_code to hint the main language.`;

async function handleTranscribeAudio(
  scope: SessionToolScope,
  name: string,
  languageCode?: string,
): Promise<ToolResult> {
  const { path } = await findInputFile(scope, name);
  if (!path) return errorResult(`File not found: ${name}`);
  // The type follows from the path alone. It labels the blob and also gives the upload its file
  // name.
  const type = mimeFromPath(path);
  let audio: Blob;
  try {
    audio = new Blob([await readInputFile(path)], { type });
  } catch (error) {
    return errorResult(`Failed to read audio file: ${toErrorMessage(error)}`);
  }
  // Checked before the request, so an empty file is not uploaded.
  if (audio.size === 0) return errorResult('Audio file is empty.');

  const body = new FormData();
  // The upload is named after its type and not after the user's file: audio/mpeg becomes
  // audio.mpeg.
  body.set('file', audio, type.replace('/', '.'));
  if (languageCode) body.set('language_code', languageCode);
  // The size goes along so that a long recording gets enough time to upload. No content type is
  // set by hand, because the form's boundary is only chosen when it is sent.
  const answer = await askEgressService(
    TRANSCRIPTION,
    scope.sessionId,
    '/api/v1/egress/dictation/transcribe',
    { method: 'POST', body },
    audio.size,
  );
  if (!answer.ok) return errorResult(answer.error);
  // A reply that is not an object gives false here and ends in the same error as a blank text.
  const transcript = isRecord(answer.data) && trimmedText(answer.data.text);
  return transcript ? textResult(transcript) : errorResult('No speech detected in the audio.');
}

export function createTranscribeAudioTool(scope: SessionToolScope) {
  return tool(
    'transcribe_audio',
    DESCRIPTION,
    {
      file_path: z
        .string()
        .describe('Absolute path to a local audio file (e.g. .ogg, .mp3, .caf, .m4a, .wav)'),
      language_code: z
        .string()
        .optional()
        .describe('BCP-47 language hint, such as "en". Detected automatically when omitted.'),
    },
    (input) => handleTranscribeAudio(scope, input.file_path, input.language_code),
  );
}
