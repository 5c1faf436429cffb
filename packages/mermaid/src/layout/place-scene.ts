/*
 * Lays out a scene whose groups may nest, by recursion from the outside in. Groups without
 * crossing edges are laid out first and replaced by plain nodes, then the current level is placed,
 * and finally the inner results are shifted into the frames reserved for them. Sizes must
 * therefore be known before the outer layout runs.
 */
import type { Direction } from '../parse/graph';
import { type Box, boundsOf, boxAround, centerOf, moved } from './geometry';
import { placeLayered } from './layered';
import {
  descendantsOf,
  GROUP_TITLE_HEIGHT,
  isGroup,
  type Placement,
  type SceneEdge,
  type SceneItem,
} from './scene';

const GROUP_PADDING = 18;

/**
 * A group that no edge enters is placed on its own, in its own direction, and then stands in its parent as one
 * node. The others take part in their parent's layout.
 */
export function placeScene(items: SceneItem[], edges: SceneEdge[], direction: Direction): Placement {
  const folded = new Map<string, Placement>();
  let outerEdges = edges;

  function fold(item: SceneItem): SceneItem {
    if (!isGroup(item)) return item;
    const inside = new Set(descendantsOf(item.children).map(({ id }) => id));
    // An edge crosses when exactly one end is inside. The set leaves out the group's own id, so an
    // edge to the group itself does not count.
    if (edges.some(({ source, target }) => inside.has(source) !== inside.has(target))) {
      return { ...item, children: item.children.map(fold) };
    }
    const inner = placeScene(
      item.children,
      edges.filter(({ source }) => inside.has(source)),
      item.direction ?? direction,
    );
    // The inner placement already routes these edges, and the outer one holds no nodes for their
    // ends.
    outerEdges = outerEdges.filter(({ source }) => !inside.has(source));
    folded.set(item.id, inner);
    const { width, height } = placementBounds(inner);
    // Without children this counts as a node. Contents of 100 by 50 with a title 60 wide reserve
    // 136 by 110.
    return {
      id: item.id,
      width: Math.max(width, item.titleWidth) + 2 * GROUP_PADDING,
      height: height + GROUP_TITLE_HEIGHT + 2 * GROUP_PADDING,
    };
  }

  const level = items.map(fold);
  const placement = placeLayered(level, outerEdges, direction);
  for (const [id, inner] of folded) {
    const frame = placement.boxes.get(id);
    if (frame) unfold(inner, frame, placement);
  }
  return placement;
}

function unfold(inner: Placement, frame: Box, into: Placement): void {
  const [target, current] = [centerOf(frame), centerOf(placementBounds(inner))];
  // The title takes room only at the top, so the contents sit half its height below the frame's
  // centre.
  const by = { x: target.x - current.x, y: target.y - current.y + GROUP_TITLE_HEIGHT / 2 };
  for (const [id, box] of inner.boxes) into.boxes.set(id, moved(box, by));
  for (const [edge, { points, labelAt }] of inner.routes) {
    into.routes.set(edge, { points: points.map((point) => moved(point, by)), labelAt: moved(labelAt, by) });
  }
}

export function placementBounds({ boxes, routes }: Placement): Box {
  // Labels count as boxes, so a frame also has room for text beside its edges.
  const edgeShapes = [...routes].flatMap(([{ labelSize }, { points, labelAt }]) =>
    labelSize ? [...points, boxAround(labelAt, labelSize)] : points,
  );
  return boundsOf([...boxes.values(), ...edgeShapes]);
}
