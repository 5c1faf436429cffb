export const NO_SPEECH_DETECTED_ERROR = 'No speech detected. Please try again.';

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

export function isNoSpeechLikeTranscriptionError(message: string, status?: number): boolean {
  const lowered = message.toLowerCase();
  return (
    NO_SPEECH_SIGNS.some((words) => words.every((word) => lowered.includes(word))) ||
    (status === 422 && lowered.includes('audio'))
  );
}
