/*
 * Builds the `marker` elements that connectors refer to by id for their ends. One table gives each
 * relation end its shape, and its keys become the ids, as in "relation-one". Shapes extend to the
 * left of their tip, back along the line.
 */
import type { RelationEnd } from '../parse/record-diagram';
import { type Attributes, element } from './element';
import { COLOR, CONNECTOR_WIDTH } from './palette';

const FILLED = { fill: COLOR.arrow };
const STROKED = { fill: 'none', stroke: COLOR.arrow, 'stroke-width': CONNECTOR_WIDTH };
/**
 * The background fill hides the line that runs beneath the shape.
 */
const HOLLOW = { ...STROKED, fill: COLOR.background };

// Every path points right, with its tip at the origin.
const HEAD = 'M0 0L-8 -4V4Z';
const OPEN_HEAD = 'M-8 -4L0 0L-8 4';
const DIAMOND = 'M0 0L-7 -4.5L-14 0L-7 4.5Z';
const CROWS_FOOT = 'M0 -6L-10 0L0 6';
/**
 * Spans x from -19 to -12, which leaves it clear of the crow's foot that ends at -10.
 */
const RING = 'M-12 0a3.5 3.5 0 1 0 -7 0a3.5 3.5 0 1 0 7 0';

const path = (d: string, paint: Attributes) => element('path', { d, ...paint });

const RELATION_ENDS: Record<RelationEnd, string> = {
  arrow: path(OPEN_HEAD, STROKED),
  inheritance: path('M0 0L-12 -6V6Z', HOLLOW),
  composition: path(DIAMOND, FILLED),
  aggregation: path(DIAMOND, HOLLOW),
  interface: element('circle', { cx: -6, r: 6, ...HOLLOW }),
  one: path('M-6 -5V5M-10 -5V5', STROKED),
  'zero-or-one': path('M-6 -5V5', STROKED) + path(RING, HOLLOW),
  'one-or-many': path(`${CROWS_FOOT}M-12 -5V5`, STROKED),
  'zero-or-many': path(CROWS_FOOT, STROKED) + path(RING, HOLLOW),
};

function marker(id: string, shape: string): string {
  // Reversing at the start lets one shape serve both ends. Without visible overflow, the parts at
  // negative x would be clipped.
  return element(
    'marker',
    { id, orient: 'auto-start-reverse', markerUnits: 'userSpaceOnUse', overflow: 'visible' },
    shape,
  );
}

export const GRAPH_MARKERS = ['arrowhead', 'arrowhead-start'].map((id) => marker(id, path(HEAD, FILLED)));

export const SEQUENCE_MARKERS = [
  marker('seq-arrow', path(HEAD, FILLED)),
  marker('seq-arrow-open', path(OPEN_HEAD, STROKED)),
];

export const RELATION_MARKERS = Object.entries(RELATION_ENDS).map(([end, shape]) =>
  marker(`relation-${end}`, shape),
);
