import { type EdgeLabel, Graph, type GraphLabel, layout, type NodeLabel } from '@dagrejs/dagre';
import type { Direction } from '../parse/graph';
import { type Box, boxAround, centerOf, clipStart, roundCorners } from './geometry';
import {
  descendantsOf,
  isGroup,
  type Placement,
  type Route,
  type SceneEdge,
  type SceneItem,
  type SceneNode,
} from './scene';

const LOOP_REACH = 28;
const SPACING = { nodesep: 36, edgesep: 22, ranksep: 56 };

/** Places one level of a scene with the layout library. Every group must hold at least one node. */
export function placeLayered(items: SceneItem[], edges: SceneEdge[], direction: Direction): Placement {
  const all = descendantsOf(items);
  const byId = new Map(all.map((item) => [item.id, item]));
  // The library keeps nodes in plain objects, so it gets keys of our making and never a diagram's ids.
  const keys = new Map(all.map((item, index) => [item.id, `n${index}`]));
  const keyOf = (id: string) => keys.get(id) ?? '';
  const isLoop = (edge: SceneEdge) => edge.source === edge.target;

  const graph = new Graph<GraphLabel, NodeLabel, EdgeLabel>({ multigraph: true, compound: true });
  graph.setGraph({ rankdir: direction === 'TD' ? 'TB' : direction, ...SPACING });

  function add(item: SceneItem, parent: string | undefined, minWidth: number): void {
    const loopRoom = edges
      .filter((edge) => isLoop(edge) && edge.source === item.id)
      .reduce((sum, edge) => sum + loopWidth(edge), 0);
    const size = isGroup(item)
      ? { width: 0, height: 0 }
      : { width: Math.max(minWidth, item.width + 2 * loopRoom), height: item.height };
    graph.setNode(keyOf(item.id), size);
    if (parent) graph.setParent(keyOf(item.id), parent);
    if (!isGroup(item)) return;
    // A group is as wide as what it holds, so its first child makes the room for the title.
    for (const [index, child] of item.children.entries())
      add(child, keyOf(item.id), index === 0 ? Math.max(minWidth, item.titleWidth) : 0);
  }
  for (const item of items) add(item, undefined, 0);

  // The library joins only nodes. An edge of a group runs to one of them and is cut at the group's border.
  function anchorOf(id: string, position: 0 | -1): string {
    const item = byId.get(id);
    return (
      descendantsOf(item ? [item] : [])
        .filter((inner) => !isGroup(inner))
        .at(position)?.id ?? id
    );
  }
  const links = new Map<SceneEdge, EdgeLabel>();
  // Of two arrangements that are as good, the library takes the one whose last edge comes first.
  for (const edge of edges.toReversed()) {
    const [from, to] = [anchorOf(edge.source, -1), anchorOf(edge.target, 0)];
    if (isLoop(edge) || from === to) continue;
    const link: EdgeLabel = { ...edge.labelSize, labelpos: 'c' };
    graph.setEdge(keyOf(from), keyOf(to), link, `e${links.size}`);
    links.set(edge, link);
  }
  if (all.length > 0) layout(graph);

  function boxOf(id: string): Box {
    const { x = 0, y = 0, width, height } = graph.node(keyOf(id));
    const item = byId.get(id);
    return boxAround({ x, y }, item && !isGroup(item) ? item : { width, height });
  }
  function outlineOf(id: string): NonNullable<SceneNode['outline']> {
    const item = byId.get(id);
    return (item && !isGroup(item) && item.outline) || 'box';
  }

  const loopOffsets = new Map<string, number>();
  function routeOf(edge: SceneEdge): Route {
    const link = links.get(edge);
    const offset = loopOffsets.get(edge.source) ?? 0;
    if (!link) loopOffsets.set(edge.source, offset + loopWidth(edge));
    const loop = loopAround(boxOf(edge.source), edge, offset);
    const start = centerOf(boxOf(link ? anchorOf(edge.source, -1) : edge.source));
    const end = link ? centerOf(boxOf(anchorOf(edge.target, 0))) : start;
    const path = [start, ...(link?.points ?? loop.points), end];
    const fromSource = clipStart(path, boxOf(edge.source), outlineOf(edge.source));
    const points = clipStart(fromSource.toReversed(), boxOf(edge.target), outlineOf(edge.target)).reverse();
    const labelAt = link ? { x: link.x ?? start.x, y: link.y ?? start.y } : loop.labelAt;
    return { points: roundCorners(withoutRepeats(points)), labelAt };
  }

  return {
    boxes: new Map(all.map(({ id }) => [id, boxOf(id)])),
    routes: new Map(edges.map((edge) => [edge, routeOf(edge)])),
  };
}

function loopWidth({ labelSize }: SceneEdge): number {
  return LOOP_REACH + (labelSize?.width ?? 0);
}

/** A loop on the box's right side, `offset` further out than the loops before it. */
function loopAround(box: Box, edge: SceneEdge, offset: number): Route {
  const center = centerOf(box);
  const reach = box.x + box.width + offset + LOOP_REACH;
  const [top, bottom] = [center.y - 12, center.y + 12];
  return {
    points: [
      { x: center.x, y: top },
      { x: reach, y: top },
      { x: reach, y: bottom },
      { x: center.x, y: bottom },
    ],
    labelAt: { x: reach + 2 + (edge.labelSize?.width ?? 0) / 2, y: center.y },
  };
}

/** A segment of no length has no direction, and would turn its arrowhead at random. */
function withoutRepeats(points: Route['points']): Route['points'] {
  return points.filter((point, index) => {
    const previous = points[index - 1];
    return !previous || Math.hypot(point.x - previous.x, point.y - previous.y) > 0.5;
  });
}
