/*
 * Draws the counts of removed and added lines beside two buttons that change how diffs look. It
 * holds no state: a click hands onChange a full copy of the settings with one field altered, and
 * the new look arrives only when the owner passes those settings back.
 */
import type { DiffViewerPreferences } from '@ostral/core/config/user-preferences';
import { IconButton } from '../../ui/icon-button';

/**
 * With every preference required, the toggles can read and flip a value without choosing a default
 * for it.
 */
export type DiffViewerSettings = Required<DiffViewerPreferences>;

/** A faint shape and a solid one, each with its marks cut out. */
const GLYPHS = {
  split: {
    faint: 'M1 2h6.5v12H1zM2.5 7.4v1.2H6V7.4z',
    solid: 'M8.5 2H15v12H8.5zM11.15 6v1.4h-1.4v1.2h1.4V10h1.2V8.6h1.4V7.4h-1.4V6z',
  },
  unified: {
    faint: 'M2 1h12v6.5H2zM6 3.65v1.2h4v-1.2z',
    solid: 'M2 8.5h12V15H2zM7.4 9.75v1.4H6v1.2h1.4v1.4h1.2v-1.4H10v-1.2H8.6v-1.4z',
  },
  lines: { faint: 'M1 1h9v1.5H1zM1 13.5h6V15H1z', solid: 'M1 4h14v8H1zM3 6v1.2h10V6zM3 8.8V10h7V8.8z' },
};

/**
 * The even-odd rule turns the inner outlines of each path into holes, and currentColor lets the
 * icon follow the text colour of its button.
 */
function Glyph({ name }: { name: keyof typeof GLYPHS }) {
  return (
    <svg aria-hidden="true" viewBox="0 0 16 16" fill="currentColor" fillRule="evenodd">
      <path d={GLYPHS[name].faint} opacity={0.4} />
      <path d={GLYPHS[name].solid} />
    </svg>
  );
}

interface DiffToolbarProps {
  additions: number;
  deletions: number;
  settings: DiffViewerSettings;
  onChange: (settings: DiffViewerSettings) => void;
}

export function DiffToolbar({ additions, deletions, settings, onChange }: DiffToolbarProps) {
  const { diffStyle, disableBackground } = settings;
  // Label and icon show where a click leads, not the present state: in unified style the button
  // offers split.
  const otherStyle = diffStyle === 'unified' ? 'split' : 'unified';
  return (
    <div className="flex items-center gap-1">
      <span className="font-medium font-mono text-destructive-text">-{deletions}</span>
      <span className="mr-2 ml-1 font-medium font-mono text-success-text">+{additions}</span>
      <IconButton
        label={`Switch to ${otherStyle} view`}
        onClick={() => onChange({ ...settings, diffStyle: otherStyle })}
      >
        <Glyph name={otherStyle} />
      </IconButton>
      <IconButton
        label={`${disableBackground ? 'Enable' : 'Disable'} background highlighting`}
        className={disableBackground ? 'opacity-60' : undefined}
        onClick={() => onChange({ ...settings, disableBackground: !disableBackground })}
      >
        <Glyph name="lines" />
      </IconButton>
    </div>
  );
}
