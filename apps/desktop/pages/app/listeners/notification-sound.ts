import { platformServices } from '../../bridge-client/platform-services';
import type { Unsubscribe } from '../../stores/subscriptions';

/** The system's notification is silent, so that the sound is the same on every platform. */
function playChime(): void {
  const audio = new AudioContext();
  const now = audio.currentTime;
  const tone = new OscillatorNode(audio, { frequency: 660 });
  tone.frequency.setValueAtTime(880, now + 0.12);
  const volume = new GainNode(audio);
  volume.gain.setValueAtTime(0.08, now).exponentialRampToValueAtTime(0.0001, now + 0.5);
  tone.connect(volume).connect(audio.destination);
  tone.start();
  tone.stop(now + 0.5);
  // A context that the autoplay policy holds back never ends by itself.
  setTimeout(() => void audio.close(), 1000);
}

export const initNotificationSound = (): Unsubscribe =>
  platformServices.notifier.onNotificationShown(playChime);
