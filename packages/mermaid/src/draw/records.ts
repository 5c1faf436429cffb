/*
 * Draws records, such as boxes with a title and rows of members, and the relations between them.
 * `bandsOf` splits a record into stacked bands of text; `sizeOf` adds them up for the layout, and
 * `drawRecord` walks the same bands again inside the placed box. Relations become lines with end
 * marks, a label and a cardinality near either end.
 */
import type { Box, Point, Size } from '../layout/geometry';
import { placementBounds, placeScene } from '../layout/place-scene';
import type { Route } from '../layout/scene';
import type { RecordDiagram, RecordNode, Relation } from '../parse/record-diagram';
import type { Drawing } from '../svg/document';
import { element, pointList } from '../svg/element';
import { RELATION_MARKERS } from '../svg/markers';
import { COLOR, CONNECTOR, SURFACE } from '../svg/palette';
import { drawEdgeLabel, drawText, FONT, type Font, measureEdgeLabel, measureText } from '../svg/text';

const INSET = 12;
const BAND_PADDING = 14;
/** Room on every relation for the marks at both of its ends. */
const MIN_RELATION_ROOM: Size = { width: 24, height: 12 };

interface Band extends Size {
  text: string;
  font: Font;
}

/**
 * The title band always comes first, and `drawRecord` relies on that. Sections without rows are
 * dropped, so they leave neither an empty strip nor a divider. `width` and `height` include the
 * padding.
 */
function bandsOf({ title, annotation, sections }: RecordNode): Band[] {
  const band = (text: string, font: Font): Band => {
    const { width, height } = measureText(text, font);
    return { text, font, width: width + 2 * INSET, height: height + BAND_PADDING };
  };
  return [
    band(annotation ? `«${annotation}»\n${title}` : title, FONT.title),
    ...sections.filter((rows) => rows.length > 0).map((rows) => band(rows.join('\n'), FONT.member)),
  ];
}

function sizeOf(record: RecordNode): Size {
  const bands = bandsOf(record);
  // Bands lie on top of one another, so the widest sets the width and the heights add up. Two
  // bands of 31 and 48 make a box 79 high.
  return {
    width: Math.max(96, ...bands.map(({ width }) => width)),
    height: bands.reduce((sum, { height }) => sum + height, 0),
  };
}

function drawRecord(record: RecordNode, box: Box): string {
  const parts = [element('rect', { ...box, rx: 6, ...SURFACE })];
  let top = box.y;
  for (const [index, { text, font, height }] of bandsOf(record).entries()) {
    // Text is placed by its vertical middle, so `y` is the centre of the band while `top` is its
    // upper edge.
    const y = top + height / 2;
    if (index === 0) parts.push(drawText(text, { x: box.x + box.width / 2, y }, font));
    else {
      parts.push(
        element('line', { x1: box.x, y1: top, x2: box.x + box.width, y2: top, stroke: COLOR.border }),
      );
      parts.push(drawText(text, { x: box.x + INSET, y }, font, 'start'));
    }
    top += height;
  }
  return element('g', { class: 'node', 'data-id': record.id }, ...parts);
}

/** Beside the line, a little way from the end that `points` starts at. */
function drawCardinality(text: string | undefined, [end, next]: Point[], sideways: boolean): string {
  // No text, or a route with fewer than two points, leaves nothing to place.
  if (!text || !end || !next) return '';
  const angle = Math.atan2(next.y - end.y, next.x - end.x);
  const room = 9 + (Math.abs(Math.sin(angle)) * measureText(text, FONT.edgeLabel).width) / 2;
  // A slanted line leaves a narrow wedge towards its box. The text takes the other side.
  const aside = Math.sin(2 * angle) * (sideways ? -1 : 1) > 0.01 ? -room : room;
  // Goes 16 along the line and `aside` at right angles to it. For a line running right from (0,
  // 0), the angle is 0 and the text lands at (16, -9), above the line. The 0.01 in the test above
  // keeps rounding errors at right angles from flipping the side.
  const at = {
    x: end.x + 16 * Math.cos(angle) + aside * Math.sin(angle),
    y: end.y + 16 * Math.sin(angle) - aside * Math.cos(angle),
  };
  return drawText(text, at, FONT.edgeLabel);
}

/**
 * The target's cardinality uses the reversed points, so that `drawCardinality` again starts from
 * the end it labels. `sideways` says that the layout runs left to right or right to left, which
 * swaps the side on which a slanted line is crowded by its box.
 */
function drawRelation(relation: Relation, { points, labelAt }: Route, sideways: boolean): string {
  return [
    element('polyline', {
      class: 'edge',
      'data-from': relation.source,
      'data-to': relation.target,
      'data-label': relation.label,
      points: pointList(points),
      ...CONNECTOR,
      'stroke-dasharray': relation.dashed ? '4 4' : undefined,
      'marker-start': relation.sourceEnd && `url(#relation-${relation.sourceEnd})`,
      'marker-end': relation.targetEnd && `url(#relation-${relation.targetEnd})`,
    }),
    drawEdgeLabel(relation.label, labelAt),
    drawCardinality(relation.sourceCardinality, points, sideways),
    drawCardinality(relation.targetCardinality, points.toReversed(), sideways),
  ].join('');
}

export function drawRecords({ records, relations, direction }: RecordDiagram): Drawing {
  // The copies made here are passed to the layout and later used to look up routes, so they must
  // not be rebuilt in between.
  const edges = relations.map((relation) => ({
    ...relation,
    labelSize: measureEdgeLabel(relation.label) ?? MIN_RELATION_ROOM,
  }));
  const placement = placeScene(
    records.map((record) => ({ id: record.id, ...sizeOf(record) })),
    edges,
    direction,
  );
  const boxes = records.flatMap((record) => {
    const box = placement.boxes.get(record.id);
    return box ? drawRecord(record, box) : [];
  });
  const lines = edges.flatMap((edge) => {
    const route = placement.routes.get(edge);
    return route ? drawRelation(edge, route, direction === 'LR' || direction === 'RL') : [];
  });
  // Lines come after the boxes, so the marks at their ends are painted over the records and not
  // hidden by them.
  return { bounds: placementBounds(placement), markers: RELATION_MARKERS, parts: [...boxes, ...lines] };
}
