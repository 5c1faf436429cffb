/** A point on the ground, in track units. */
export type GroundPoint = readonly [x: number, z: number];

const LANE_LINES = 6;
const INNER_RADIUS = 100;
const LANE_SPACING = 12;
const STRAIGHT = 410;
/** The curves' centres lie this far to either side. */
const CURVE_X = STRAIGHT / 2;
const CURVE_SEGMENTS = 96;
/** Fractions of the first straight. */
const CROSS_LINES = [0.12, 0.24];
/** Fractions of a lap on the innermost line. */
const MARK_GROUPS = [0.305, 0.805];
const MARK_STAGGER = 0.012;

export const FLOATS_PER_RECORD = 7;

const radiusOf = (lane: number) => INNER_RADIUS + LANE_SPACING * lane;
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index);

function onCurve(centreX: number, radius: number, angle: number): GroundPoint {
  return [centreX + radius * Math.cos(angle), radius * Math.sin(angle)];
}

/** The line across the track at a lap fraction measured on `lane`, as a point for each radius. */
function crossSection(lapFraction: number, lane: number): (radius: number) => GroundPoint {
  const curve = Math.PI * radiusOf(lane);
  const halfLap = STRAIGHT + curve;
  const run = (lapFraction - Math.floor(lapFraction)) * 2 * halfLap;
  // The second half of a lap is the first, turned about the track's centre.
  const turn = run < halfLap ? 1 : -1;
  const distance = run % halfLap;
  return (radius) => {
    const [x, z] =
      distance < STRAIGHT
        ? [distance - CURVE_X, -radius]
        : onCurve(CURVE_X, radius, ((distance - STRAIGHT) / curve - 0.5) * Math.PI);
    return [turn * x, turn * z];
  };
}

export function lapPosition(lapFraction: number, lane: number): GroundPoint {
  return crossSection(lapFraction, lane)(radiusOf(lane));
}

function laneLine(lane: number): GroundPoint[][] {
  const radius = radiusOf(lane);
  return [-1, 1].flatMap((side): GroundPoint[][] => [
    upTo(CURVE_SEGMENTS + 1).map((step) =>
      onCurve(side * CURVE_X, radius, ((side * step) / CURVE_SEGMENTS - 0.5) * Math.PI),
    ),
    [
      [-CURVE_X, side * radius],
      [CURVE_X, side * radius],
    ],
  ]);
}

function crossLine(fraction: number): GroundPoint[] {
  return [0, LANE_LINES - 1].map((lane) => [fraction * STRAIGHT - CURVE_X, -radiusOf(lane)]);
}

function staggeredMarks(base: number): GroundPoint[][] {
  return upTo(LANE_LINES - 1).map((band) =>
    [radiusOf(band), radiusOf(band + 1)].map(crossSection(base + MARK_STAGGER * band, 0)),
  );
}

export function trackPolylines(): GroundPoint[][] {
  return [
    ...upTo(LANE_LINES).flatMap(laneLine),
    ...CROSS_LINES.map(crossLine),
    ...MARK_GROUPS.flatMap(staggeredMarks),
  ];
}

/** Two triangles per segment. A record is a corner's previous, own and next point, and its side of the line. */
export function ribbonRecords(polylines: GroundPoint[][]): Float32Array {
  const floats = polylines.flatMap((points) =>
    points.flatMap((start, index) => {
      const end = points[index + 1];
      if (!end) return [];
      const atStart = [...(points[index - 1] ?? start), ...start, ...end];
      const atEnd = [...start, ...end, ...(points[index + 2] ?? end)];
      return [atStart, -1, atStart, 1, atEnd, -1, atEnd, -1, atStart, 1, atEnd, 1].flat();
    }),
  );
  return new Float32Array(floats);
}
