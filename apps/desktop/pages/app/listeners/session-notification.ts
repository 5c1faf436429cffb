import { platformServices } from '../../bridge-client/platform-services';
import { useAppStore } from '../../stores/app/app-store';
import { useDataStore } from '../../stores/data/data-state';
import type { ClientSession } from '../../stores/session/reducer/client-session';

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

/** Tells a user who is looking elsewhere that a session wants them. */
export async function showSessionNotification(
  { id, name, workspaceId }: ClientSession,
  preview: string | undefined,
): Promise<void> {
  if (useAppStore.getState().windowFocused || useDataStore.getState().config?.notificationsEnabled === false)
    return;
  const shown = await platformServices.notifier.showNotification(
    name || 'New message',
    preview || 'Ostral has replied',
    workspaceId,
    id,
  );
  if (shown) playChime();
}
