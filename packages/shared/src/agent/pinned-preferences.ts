import { formatPreferencesForPrompt } from '../config/preferences-text';

const DRIFT_NOTE =
  'Note: Your preferences changed since this session started. Start a new session to apply changes.';

/** A conversation keeps the preferences it began with, through compactions and respawns. */
export class PinnedPreferences {
  private pinned?: string;
  /** What the conversation knows of: the pinned ones, and what its own agent has stored since. */
  private known?: string;
  private driftNotified = false;

  /** Pins the current preferences at the first call. Later calls give the note, once, when they have changed. */
  read(): { prompt: string; driftNote?: string } {
    const current = formatPreferencesForPrompt();
    this.pinned ??= current;
    this.known ??= current;
    if (current === this.known || this.driftNotified) return { prompt: this.pinned };
    this.driftNotified = true;
    return { prompt: this.pinned, driftNote: DRIFT_NOTE };
  }

  noteOwnChange(): void {
    this.known = formatPreferencesForPrompt();
  }
}
