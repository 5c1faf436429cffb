/**
 * Samples a microphone stream every 60 ms and passes on a sliding window of loudness levels with
 * the elapsed time. Each tick drops the oldest of 56 levels and appends one, so the window spans
 * about 3.4 seconds.
 */
const SAMPLE_INTERVAL_MS = 60;
const NOISE_FLOOR = 0.012;
const MIN_LEVEL = 0.06;

export interface MeterReading {
  /** Between 0 and 1, oldest first. */
  levels: number[];
  elapsedSeconds: number;
}

export const SILENT_READING: MeterReading = { levels: Array(56).fill(0), elapsedSeconds: 0 };

function levelOf(samples: Uint8Array): number {
  // Silence is byte 128, so samples are centred there before their squares are averaged.
  const power = samples.reduce((sum, byte) => sum + ((byte - 128) / 128) ** 2, 0) / samples.length;
  // A root mean square of 0.05 gives 0.38; one of 0.015 gives 0.03, which falls below MIN_LEVEL
  // and becomes 0.
  const level = Math.min(1, (Math.sqrt(power) - NOISE_FLOOR) * 10);
  return level < MIN_LEVEL ? 0 : level;
}

/** Returns what stops it. Recording goes on without a meter where one cannot be set up. */
export function startLevelMeter(stream: MediaStream, onReading: (reading: MeterReading) => void): () => void {
  let context: AudioContext | undefined;
  let timer: ReturnType<typeof setInterval> | undefined;
  try {
    context = new AudioContext();
    const analyser = new AnalyserNode(context, { fftSize: 2048, smoothingTimeConstant: 0.82 });
    context.createMediaStreamSource(stream).connect(analyser);
    void context.resume();
    const samples = new Uint8Array(analyser.fftSize);
    const startedAt = Date.now();
    let { levels } = SILENT_READING;
    timer = setInterval(() => {
      analyser.getByteTimeDomainData(samples);
      // Builds a new array, since the first one belongs to the shared SILENT_READING.
      levels = [...levels.slice(1), levelOf(samples)];
      onReading({ levels, elapsedSeconds: Math.floor((Date.now() - startedAt) / 1000) });
    }, SAMPLE_INTERVAL_MS);
  } catch (error) {
    console.warn('[dictation] Failed to start the level meter:', error);
  }
  return () => {
    clearInterval(timer);
    void context?.close();
  };
}
