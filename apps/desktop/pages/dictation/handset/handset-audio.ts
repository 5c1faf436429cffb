/**
 * Finds the handset among the browser's media devices by its label, and synthesises two short
 * sounds with Web Audio. Both sounds pass a list of tones to playTones, which schedules one
 * oscillator per tone through a shared, fading gain. Each caller owns its AudioContext and has to
 * see that it is closed.
 */
interface Tone {
  hertz: number;
  /** Seconds. */
  from: number;
  to: number;
}

export async function findHandsetAudioDevice(
  kind: 'audioinput' | 'audiooutput',
): Promise<MediaDeviceInfo | undefined> {
  const devices = (await navigator.mediaDevices?.enumerateDevices().catch(() => [])) ?? [];
  return devices.find((device) => device.kind === kind && /POP|Native Union/.test(device.label));
}

function playTones(context: AudioContext, tones: Tone[], volume: number): void {
  const now = context.currentTime;
  const gain = context.createGain();
  gain.gain.setValueAtTime(volume, now);
  // An exponential ramp cannot reach zero, so it ends at 0.001 when the last tone stops.
  gain.gain.exponentialRampToValueAtTime(0.001, now + Math.max(...tones.map(({ to }) => to)));
  gain.connect(context.destination);
  for (const { hertz, from, to } of tones) {
    const oscillator = new OscillatorNode(context, { type: 'sine', frequency: hertz });
    oscillator.connect(gain);
    oscillator.start(now + from);
    oscillator.stop(now + to);
  }
}

/** Sounds only in the handset's earpiece, never on other speakers. */
export async function playHandsetDialTone(): Promise<void> {
  const earpiece = await findHandsetAudioDevice('audiooutput');
  if (!earpiece) return;
  try {
    const context = new AudioContext();
    // Scheduled before the output is chosen, so the context is closed even if that fails. The
    // tones last only 0.3 seconds.
    setTimeout(() => void context.close(), 500);
    await context.setSinkId?.(earpiece.deviceId);
    playTones(
      context,
      [
        { hertz: 480, from: 0, to: 0.3 },
        { hertz: 620, from: 0.08, to: 0.3 },
      ],
      0.2,
    );
  } catch {
    // The tone is a courtesy: dictation starts without it.
  }
}

/** A rising chime. Returns what stops it. */
export function playHandsetIntroSound(): () => void {
  const context = new AudioContext();
  // The notes enter at 0, 0.12, 0.24 and 0.36 seconds and all ring until 1.8.
  playTones(
    context,
    [523, 659, 784, 1047].map((hertz, index) => ({ hertz, from: index * 0.12, to: 1.8 })),
    0.08,
  );
  return () => void context.close();
}
