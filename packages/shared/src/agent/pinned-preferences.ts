import { formatPreferencesForPrompt } from '../config/preferences-text';

const DRIFT_NOTE =
  'Note: Your preferences changed since this session started. Start a new session to apply changes.';

/** A conversation keeps the preferences it began with, through compactions and respawns. */
export class PinnedPreferences {
  private pinned?: string;
  private driftNotified = false;

  /** Pins the current preferences at the first call. Later calls give the note, once, when they have changed. */
  read(): { prompt: string; driftNote?: string } {
    const current = formatPreferencesForPrompt();
    this.pinned ??= current;
    if (current === this.pinned || this.driftNotified) return { prompt: this.pinned };
    this.driftNotified = true;
    return { prompt: this.pinned, driftNote: DRIFT_NOTE };
  }
}
