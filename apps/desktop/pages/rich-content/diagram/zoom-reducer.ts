/*
 * Computes the view of the diagram viewer as a pure reducer. Zooming actions go through
 * `zoomAbout`, which limits the scale and adjusts the offset to it, while panning and resetting
 * set the view directly. Wheel zoom and panning switch animation off, so that the diagram keeps up
 * with the hand.
 */
import type { Size } from './diagram-size';

export const MIN_SCALE = 0.1;
export const MAX_SCALE = 4;

const STEP_FACTOR = 1.25;
/**
 * The part of the tighter side that a fitted diagram fills.
 */
const FIT_SHARE = 0.85;
const PINCH_RATE = 0.01;
const WHEEL_RATE = 0.003;

/** A notch of a mouse wheel reports far more than a trackpad does, so each event's effect is capped. */
const MAX_WHEEL_DELTA = 50;

export interface Point {
  x: number;
  y: number;
}

export interface MermaidViewState {
  scale: number;
  /** In screen pixels, from the centred position. */
  translate: Point;
  isAnimating: boolean;
}

type ZoomAction =
  | { type: 'reset' | 'stop-animating' }
  | { type: 'zoom-step'; direction: 'in' | 'out' }
  | { type: 'zoom-preset'; preset: number }
  | { type: 'zoom-to-fit'; viewport: Size; diagram: Size }
  | { type: 'wheel-zoom'; anchor: Point; deltaY: number; isTrackpadPinch: boolean }
  | { type: 'pan-to'; translate: Point };

const CENTRE: Point = { x: 0, y: 0 };

export const DEFAULT_VIEW: MermaidViewState = { scale: 1, translate: CENTRE, isAnimating: false };

function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}

/** Zooms so that the point of the diagram at `anchor` stays there. */
function zoomAbout(
  state: MermaidViewState,
  wantedScale: number,
  anchor: Point,
  isAnimating: boolean,
): MermaidViewState {
  const scale = clamp(wantedScale, MIN_SCALE, MAX_SCALE);
  // From scale 1 to 2 with anchor 100 and offset 0, this gives 100 - 100 * 2 / 1 = -100, and the
  // point drawn at 100 is still there: 2 * 100 - 100. Using the limited scale keeps the diagram
  // from drifting when zoom is at its end.
  const shift = (axis: keyof Point) =>
    anchor[axis] - ((anchor[axis] - state.translate[axis]) * scale) / state.scale;
  return { scale, translate: { x: shift('x'), y: shift('y') }, isAnimating };
}

export function zoomReducer(state: MermaidViewState, action: ZoomAction): MermaidViewState {
  switch (action.type) {
    case 'reset':
      return { ...DEFAULT_VIEW, isAnimating: true };
    case 'zoom-step':
      return zoomAbout(
        state,
        state.scale * (action.direction === 'in' ? STEP_FACTOR : 1 / STEP_FACTOR),
        CENTRE,
        true,
      );
    case 'zoom-preset':
      return zoomAbout(state, action.preset / 100, CENTRE, true);
    case 'zoom-to-fit': {
      const { viewport, diagram } = action;
      const scale = FIT_SHARE * Math.min(viewport.width / diagram.width, viewport.height / diagram.height);
      // Starting from the default view drops earlier panning. A 1000 by 500 diagram in 800 by 600
      // gets 0.85 * 0.8 = 0.68.
      return zoomAbout(DEFAULT_VIEW, scale, CENTRE, true);
    }
    case 'wheel-zoom': {
      const { anchor, deltaY, isTrackpadPinch } = action;
      const change =
        clamp(deltaY, -MAX_WHEEL_DELTA, MAX_WHEEL_DELTA) * (isTrackpadPinch ? PINCH_RATE : WHEEL_RATE);
      // The exponential makes opposite turns cancel out within the limits. A wheel delta of 100
      // counts as 50 and multiplies the scale by exp(-0.15), about 0.86.
      return zoomAbout(state, state.scale * Math.exp(-change), anchor, false);
    }
    case 'pan-to':
      return { ...state, translate: action.translate, isAnimating: false };
    case 'stop-animating':
      return { ...state, isAnimating: false };
  }
}
