/*
 * Records one voice prompt at a time and hands its owner either the text or an error message. The
 * first toggle starts an attempt and the next stops its recorder, after which dictate goes on to
 * transcribe. The current ref holds the attempt in progress. After each wait the attempt is
 * compared with it, so one whose owner has gone ends without a callback.
 */
import { useEffect, useRef, useState } from 'react';
import type { DictationPhase } from '../dictation/dictation-pane';
import { SILENT_READING, startLevelMeter } from '../dictation/level-meter';
import {
  closeMicrophone,
  isDictationSupported,
  openMicrophone,
  startRecording,
} from '../dictation/microphone';
import { transcribeRecording } from '../dictation/transcribe-recording';
import { useLatest } from '../ui/use-latest';

const BUBBLE_METER_BAR_COUNT = 40;

interface BubbleDictationOptions {
  onTranscribed(text: string): void;
  onError(message: string): void;
}

/** One go at dictating. It is discarded once it is no longer the current one. */
interface Attempt {
  /**
   * Set only once recording has begun, which also tells a failed start from a failed capture.
   */
  stopRecorder?: () => void;
}

/** Dictation for the quick panel. When its owner goes away, the microphone is released and nothing is sent. */
export function useBubbleDictation(options: BubbleDictationOptions) {
  // An attempt outlasts the render that began it, so the callbacks are looked up only when it
  // ends.
  const latest = useLatest(options);
  const current = useRef<Attempt | undefined>(undefined);
  const [state, setState] = useState<DictationPhase>('idle');
  const [reading, setReading] = useState(SILENT_READING);

  useEffect(
    () => () => {
      current.current?.stopRecorder?.();
      // With no current attempt, dictate returns empty text after the recorder stops and does not
      // transcribe.
      current.current = undefined;
    },
    [],
  );

  async function dictate(attempt: Attempt): ReturnType<typeof transcribeRecording> {
    if (!isDictationSupported()) return { errorMessage: 'Voice input is not available in this environment.' };
    setState('starting');
    const stream = await openMicrophone().catch(() => undefined);
    if (!stream) return { errorMessage: 'Microphone access denied or unavailable.' };
    let audio: Blob | undefined;
    try {
      // The owner may have gone while the microphone was being opened. Then nothing is recorded,
      // and the finally block closes the new stream.
      if (current.current === attempt) {
        const recording = startRecording(stream);
        attempt.stopRecorder = recording.stop;
        setState('recording');
        // The meter starts right here, as the argument is evaluated; what it returns is called
        // when the recording ends, whether it succeeded or failed.
        audio = await recording.audio.finally(startLevelMeter(stream, setReading));
      }
    } catch {
      return {
        errorMessage: attempt.stopRecorder
          ? 'Failed to capture microphone audio.'
          : 'Unable to start voice input.',
      };
    } finally {
      closeMicrophone(stream);
      setReading(SILENT_READING);
    }
    if (!audio || current.current !== attempt) return { text: '' };
    setState('transcribing');
    return transcribeRecording(audio);
  }

  async function start(): Promise<void> {
    const attempt: Attempt = {};
    current.current = attempt;
    const result = await dictate(attempt);
    // Errors of a discarded attempt are dropped here as well.
    if (current.current !== attempt) return;
    current.current = undefined;
    if ('text' in result) latest.current.onTranscribed(result.text.trim());
    else latest.current.onError(result.errorMessage);
    setState('idle');
  }

  return {
    state,
    supported: isDictationSupported(),
    levelHistory: reading.levels.slice(-BUBBLE_METER_BAR_COUNT),
    elapsedSeconds: reading.elapsedSeconds,
    toggle(): void {
      // While the microphone is opening or the audio is being transcribed, neither branch applies
      // and a press does nothing, so two attempts cannot overlap.
      if (state === 'recording') current.current?.stopRecorder?.();
      else if (!current.current) void start();
    },
  };
}
