/*
 * Draws the zoom controls of the diagram viewer, with a menu for fitting and presets and a button
 * that copies the source. It keeps no state of its own: scale and offset are read from
 * `zoom.state`, and each zoom control calls a function of the same object, whose changed state
 * then redraws the toolbar.
 */
import { Minus, Plus, RotateCcw } from 'lucide-react';
import { isMac } from '../../platform/is-mac';
import {
  DropdownItem,
  DropdownMenu,
  DropdownPanel,
  DropdownRadioGroup,
  DropdownRadioItem,
  DropdownSeparator,
  DropdownTrigger,
} from '../../ui/dropdown-menu';
import { IconButton } from '../../ui/icon-button';
import { CopyButton } from '../frame/copy-button';
import type { MermaidZoom } from './use-mermaid-zoom';
import { MAX_SCALE, MIN_SCALE } from './zoom-reducer';

/**
 * In percent. They lie within the 10 to 400 that the reducer allows, so a chosen preset is reached
 * exactly and not cut to a limit.
 */
const ZOOM_PRESETS = [25, 50, 75, 100, 150, 200, 400];

/** Elsewhere than on a Mac the same keys with Control zoom the window, before the page sees them. */
const withZoomKey = (label: string, key: string) => (isMac() ? `${label} (Cmd${key})` : label);

export function ZoomToolbar({ code, zoom }: { code: string; zoom: MermaidZoom }) {
  const { scale, translate } = zoom.state;
  // Rounded for the label and for the menu's selected value, so a scale of 0.998 counts as the
  // preset 100. At 1.25 the value is 125, which matches no preset.
  const zoomPercent = Math.round(scale * 100);
  // The offset counts too, since a diagram that was only dragged must also be resettable. It
  // compares the exact scale, not the rounded percentage, so at 0.998 the reset button is still
  // enabled.
  const isDefaultView = scale === 1 && translate.x === 0 && translate.y === 0;
  return (
    <>
      <div className="flex items-center rounded-md bg-card shadow-minimal">
        <IconButton
          data-stepper
          label={withZoomKey('Zoom out', '-')}
          disabled={scale <= MIN_SCALE}
          onClick={() => zoom.zoomByStep('out')}
        >
          <Minus />
        </IconButton>
        <DropdownMenu>
          <DropdownTrigger
            title="Zoom level"
            className="focus-ring titlebar-no-drag h-7 w-13 rounded-md text-sm tabular-nums hover:bg-foreground/6"
          >
            {zoomPercent}%
          </DropdownTrigger>
          <DropdownPanel align="center" minWidth="min-w-32">
            <DropdownItem onSelect={zoom.zoomToFit}>Zoom to fit</DropdownItem>
            <DropdownSeparator />
            <DropdownRadioGroup
              value={String(zoomPercent)}
              onValueChange={(value) => zoom.zoomToPreset(Number(value))}
            >
              {ZOOM_PRESETS.map((preset) => (
                <DropdownRadioItem key={preset} value={String(preset)}>
                  {preset}%
                </DropdownRadioItem>
              ))}
            </DropdownRadioGroup>
          </DropdownPanel>
        </DropdownMenu>
        <IconButton
          data-stepper
          label={withZoomKey('Zoom in', '+')}
          disabled={scale >= MAX_SCALE}
          onClick={() => zoom.zoomByStep('in')}
        >
          <Plus />
        </IconButton>
      </div>
      <IconButton label={withZoomKey('Reset zoom', '0')} disabled={isDefaultView} onClick={zoom.reset}>
        <RotateCcw />
      </IconButton>
      <CopyButton content={code} title="Copy code" />
    </>
  );
}
