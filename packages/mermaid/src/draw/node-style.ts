/*
 * Works out the paint and the text colour of one node from the styles written in the diagram.
 * Values are let through only if they match a narrow pattern, and otherwise the theme's surface
 * colours apply. Where the author set a fill but no usable text colour, `inkOn` picks a dark or
 * light one by the brightness of the fill.
 */
import type { MermaidGraph } from '../parse/graph';
import type { Attributes } from '../svg/element';
import { COLOR, SURFACE } from '../svg/palette';

// Escaping keeps a value inside its attribute; these also keep it from naming a URL.
const PLAIN_COLOR = /^(#[\da-f]{3,8}|[a-z]+)$/i;
const PLAIN_LENGTHS = /^[\d. ]+(px)?$/;

/**
 * A missing, empty or unfitting value becomes undefined, so callers can supply their default with
 * `??`.
 */
function accepted(value: string | undefined, pattern: RegExp): string | undefined {
  return value && pattern.test(value) ? value : undefined;
}

/** The colour names that take white text. */
const DARK_NAMES = new Set(
  `black blue blueviolet brown cadetblue chocolate crimson darkblue darkcyan darkgoldenrod darkgreen darkmagenta
  darkolivegreen darkorchid darkred darkslateblue darkslategray darkslategrey darkviolet deeppink dimgray dimgrey
  dodgerblue firebrick forestgreen fuchsia gray green grey indianred indigo lightseagreen lightslategray
  lightslategrey magenta maroon mediumblue mediumorchid mediumpurple mediumseagreen mediumslateblue mediumvioletred
  midnightblue navy olive olivedrab orangered purple rebeccapurple red royalblue saddlebrown seagreen sienna
  slateblue slategray slategrey steelblue teal`.split(/\s+/),
);
const DARK_INK = '#1c1c21';
const LIGHT_INK = '#ffffff';

/** An author's fill stays the same in both themes, so the theme's text colour may not show on it. */
function inkOn(fill: string | undefined): string {
  const digits = /^#([\da-f]{3}|[\da-f]{6})$/i.exec(fill ?? '')?.[1];
  if (!digits) {
    // Hex colours of other lengths end up here, among them 4 and 8 digits, whose alpha lets the
    // background through. Brightness cannot be told from the digits alone, so the theme's colour
    // is kept.
    if (!fill || /^(#.*|none|transparent|currentcolor|inherit)$/i.test(fill)) return COLOR.text;
    return DARK_NAMES.has(fill.toLowerCase()) ? LIGHT_INK : DARK_INK;
  }
  // Doubles the digits of the short form: `abc` becomes `aabbcc`.
  const full = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  const channel = (at: number) => Number.parseInt(full.slice(at, at + 2), 16);
  // Weighted by how bright each channel looks, on a scale to 255. `#ff0000` gives about 76 and
  // takes light ink; `#ffff00` gives about 226 and takes dark.
  return 0.299 * channel(0) + 0.587 * channel(2) + 0.114 * channel(4) > 140 ? DARK_INK : LIGHT_INK;
}

export function nodeStyleOf(graph: MermaidGraph, id: string): { paint: Attributes; ink: string } {
  // The node's own styles come last and override its class property by property. The `default`
  // class applies only to a node with no class assigned.
  const props = {
    ...graph.classDefs.get(graph.classAssignments.get(id) ?? 'default'),
    ...graph.nodeStyles.get(id),
  };
  const fill = accepted(props.fill, PLAIN_COLOR);
  return {
    paint: {
      fill: fill ?? SURFACE.fill,
      stroke: accepted(props.stroke, PLAIN_COLOR) ?? SURFACE.stroke,
      'stroke-width': accepted(props['stroke-width'], PLAIN_LENGTHS),
      'stroke-dasharray': accepted(props['stroke-dasharray'], PLAIN_LENGTHS),
    },
    ink: accepted(props.color, PLAIN_COLOR) ?? inkOn(fill),
  };
}
