/*
 * Opens, records from and releases the microphone. The caller owns the stream: ending a recording
 * does not stop its tracks, so closeMicrophone must follow.
 */
import { findHandsetAudioDevice } from './handset/handset-audio';
import { isHandsetConnected } from './handset/handset-controller';

const RECORDING_TYPES = ['audio/webm;codecs=opus', 'audio/webm', 'audio/mp4'];

export function isDictationSupported(): boolean {
  return typeof MediaRecorder !== 'undefined' && navigator.mediaDevices?.getUserMedia !== undefined;
}

export async function openMicrophone(): Promise<MediaStream> {
  // While the handset is connected its own microphone is required by exact id, so the request
  // fails rather than falling back to another. If no matching input is listed, the default is
  // used.
  const handset = isHandsetConnected() ? await findHandsetAudioDevice('audioinput') : undefined;
  return navigator.mediaDevices.getUserMedia({
    audio: {
      channelCount: 1,
      echoCancellation: true,
      noiseSuppression: true,
      autoGainControl: true,
      ...(handset && { deviceId: { exact: handset.deviceId } }),
    },
  });
}

export function closeMicrophone(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

function createRecorder(stream: MediaStream, mimeType: string): MediaRecorder {
  try {
    // If the constructor refuses these options, the second attempt leaves the bit rate to the
    // browser.
    return new MediaRecorder(stream, { mimeType, audioBitsPerSecond: 128_000 });
  } catch {
    return new MediaRecorder(stream, { mimeType });
  }
}

/** `audio` settles when the recording ends, by `stop` or because the device went away. */
export function startRecording(stream: MediaStream): { audio: Promise<Blob>; stop: () => void } {
  const type = RECORDING_TYPES.find((candidate) => MediaRecorder.isTypeSupported(candidate)) ?? 'audio/webm';
  const recorder = createRecorder(stream, type);
  const chunks: Blob[] = [];
  const audio = new Promise<Blob>((resolve, reject) => {
    // Handlers are in place before start. Without a time slice the data normally arrives at the
    // end, just before the stop event that builds the blob.
    recorder.ondataavailable = ({ data }) => chunks.push(data);
    recorder.onstop = () => resolve(new Blob(chunks, { type }));
    recorder.onerror = reject;
  });
  recorder.start();
  return { audio, stop: () => recorder.stop() };
}
