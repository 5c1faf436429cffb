/*
 * Shows the state of one composer's dictation as a button and toggles it on click. The phase comes
 * from the dictation's store; the support check and the `isEnabled` option decide whether the
 * button can be used.
 */
import { Mic, Phone } from 'lucide-react';
import { memo } from 'react';
import { useStore } from 'zustand';
import { cn } from '../ui/cn';
import { IconButton } from '../ui/icon-button';
import { Spinner } from '../ui/spinner';
import { WithTooltip } from '../ui/tooltip';
import { formatDictationShortcut } from './dictation-shortcut';
import { setHandsetActivationAnchor, useHandsetConnected } from './handset/handset-controller';
import { isDictationSupported } from './microphone';
import type { Dictation } from './use-dictation';

export const DictationButton = memo(function DictationButton({ dictation }: { dictation: Dictation }) {
  // Selects the phase alone, so the level readings that arrive while recording do not render the
  // button again.
  const phase = useStore(dictation.store, (state) => state.phase);
  const Icon = useHandsetConnected() ? Phone : Mic;
  // A spinner takes the button's place here, so there is nothing to click until the text is there.
  // Returning early also leaves just the three phases that `tooltips` has entries for.
  if (phase === 'transcribing')
    return (
      <WithTooltip content="Transcribing audio...">
        <span className="flex size-7 shrink-0 items-center justify-center text-muted-foreground">
          <Spinner aria-label="Transcribing audio" />
        </span>
      </WithTooltip>
    );

  const isSupported = isDictationSupported();
  const isRecording = phase === 'recording';
  const keys = formatDictationShortcut(dictation.shortcut);
  const tooltips = {
    idle: `Start voice dictation (${keys} to toggle or hold to dictate)`,
    starting: 'Starting microphone...',
    recording: `Stop voice dictation (${keys})`,
  };
  // Preventing the default on mouse down keeps the focus in the message field, and the click still
  // fires. A disabled button keeps its pointer events so that its tooltip can explain why.
  return (
    <IconButton
      ref={setHandsetActivationAnchor}
      data-tutorial="microphone-button"
      label={isRecording ? 'Stop voice dictation' : 'Start voice dictation'}
      tooltip={isSupported ? tooltips[phase] : 'Voice dictation unavailable'}
      disabled={!isSupported || !dictation.isEnabled || phase === 'starting'}
      className={cn(
        'rounded-full disabled:pointer-events-auto',
        isRecording &&
          'bg-destructive/10 text-destructive-text hover:bg-destructive/15 hover:text-destructive-text',
      )}
      onMouseDown={(event) => event.preventDefault()}
      onClick={dictation.toggle}
    >
      {phase === 'starting' ? <Spinner /> : <Icon className={cn(isRecording && 'animate-pulse')} />}
    </IconButton>
  );
});
