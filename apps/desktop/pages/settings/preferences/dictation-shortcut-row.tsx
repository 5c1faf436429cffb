/*
 * Lets the user record a new dictation shortcut, or reset it, from one settings row. Pressing the
 * button turns recording on, which suspends the action registry and puts key listeners on the
 * window. An accepted key combination, Escape, a second click or a blur ends it, and the effect's
 * cleanup then resumes the registry and removes the listeners.
 */
import { useEffect, useState } from 'react';
import {
  captureDictationShortcut,
  DEFAULT_DICTATION_SHORTCUT,
  formatDictationShortcut,
  NO_ALT_SIDES,
  normalizeDictationShortcut,
  trackAltSides,
} from '../../dictation/dictation-shortcut';
import { useActionRegistry } from '../../keyboard/action-registry-provider';
import { useConfig } from '../../stores/data/data-hooks';
import { Button } from '../../ui/button';
import { SettingsRow } from '../../ui/settings/settings-row';
import { useLatest } from '../../ui/use-latest';
import { updateSetting } from '../update-setting';

export function DictationShortcutRow() {
  const current = normalizeDictationShortcut(useConfig().data?.dictationToggleShortcut);
  const [isRecording, setRecording] = useState(false);
  const { suspend } = useActionRegistry();

  function save(shortcut: string): void {
    // Both sides are normalised, so choosing the shortcut already in force writes nothing.
    const value = normalizeDictationShortcut(shortcut);
    if (value !== current) updateSetting({ key: 'dictationToggleShortcut', value });
  }
  // save is a new function on each render. Listing it as a dependency would restart the effect
  // mid-recording and lose the tracked Alt sides.
  const latestSave = useLatest(save);

  useEffect(() => {
    if (!isRecording) return;
    let altSides = NO_ALT_SIDES;
    function watch(event: KeyboardEvent): void {
      // Runs before the keydown filter, so that key releases count as well.
      altSides = trackAltSides(altSides, event);
      if (event.type !== 'keydown') return;
      // An undefined result keeps recording, null ends it unsaved, and a shortcut ends it and is
      // saved.
      const shortcut = event.key === 'Escape' ? null : captureDictationShortcut(event, altSides);
      if (shortcut === undefined) return;
      event.preventDefault();
      event.stopPropagation();
      setRecording(false);
      if (shortcut) latestSave.current(shortcut);
    }
    // Otherwise Escape would leave the page, and a recorded shortcut would also run.
    const resume = suspend();
    // Capturing on the window puts this ahead of handlers on the page's elements, which
    // stopPropagation then keeps from seeing the key.
    window.addEventListener('keydown', watch, true);
    window.addEventListener('keyup', watch, true);
    return () => {
      resume();
      window.removeEventListener('keydown', watch, true);
      window.removeEventListener('keyup', watch, true);
    };
  }, [isRecording, suspend, latestSave]);

  return (
    <SettingsRow
      label="Dictation shortcut"
      description="Tap to toggle dictation, or hold to record and release to transcribe."
    >
      <Button
        size="sm"
        variant={isRecording ? 'default' : 'secondary'}
        onClick={() => setRecording(!isRecording)}
        onBlur={() => setRecording(false)}
      >
        {isRecording ? 'Press shortcut…' : formatDictationShortcut(current)}
      </Button>
      <Button
        size="sm"
        variant="ghost"
        disabled={isRecording}
        onClick={() => save(DEFAULT_DICTATION_SHORTCUT)}
      >
        Reset
      </Button>
    </SettingsRow>
  );
}
