/*
 * Draws the sound levels and the elapsed time from the dictation's store while it records. The
 * outer box is rendered in each phase, so the toolbar's layout holds when the meter comes and
 * goes.
 */
import { useStore } from 'zustand';
import { SILENT_READING } from './level-meter';
import type { Dictation } from './use-dictation';

/**
 * Bar positions taken from the silent reading, so the number of bars stays fixed whatever a
 * reading holds.
 */
const BARS = [...SILENT_READING.levels.keys()];

/** Fills the toolbar's free width, and shows the levels in it while recording if there is room. */
export function DictationMeter({ dictation }: { dictation: Dictation }) {
  // Takes the whole state, so this component renders again with each reading.
  const { phase, reading } = useStore(dictation.store);
  const { levels, elapsedSeconds } = reading;
  // A level of 0.4 gives a bar 40% high, a missing one has no height, and 65 seconds read "1:05".
  return (
    <div className="@container min-w-0 flex-1">
      {phase === 'recording' && (
        <div className="@min-[168px]:flex hidden h-7 items-center gap-2 px-1">
          <div aria-hidden className="relative flex h-5 min-w-30 flex-1 items-center justify-between">
            <div className="absolute inset-x-0 border-foreground/20 border-t border-dashed" />
            {BARS.map((bar) => (
              <div
                key={`waveform-bar-${bar}`}
                className="relative w-0.5 rounded-full bg-foreground/70"
                style={{ height: `${(levels[bar] ?? 0) * 100}%` }}
              />
            ))}
          </div>
          <span role="timer" className="text-2xs text-destructive-text tabular-nums">
            {Math.floor(elapsedSeconds / 60)}:{String(elapsedSeconds % 60).padStart(2, '0')}
          </span>
        </div>
      )}
    </div>
  );
}
