/*
 * Draws a parsed graph as SVG parts. `buildScene` first turns subgraphs and nodes into a tree of
 * sized items with unique ids, `placeScene` then gives boxes and routes for them, and the draw
 * functions turn those into markup. Labels and titles pass through the same helper when measured
 * and when drawn, so the text fits the box that was laid out for it.
 */
import { type Box, centerOf } from '../layout/geometry';
import { placementBounds, placeScene } from '../layout/place-scene';
import { GROUP_TITLE_HEIGHT, type Route, type SceneItem, type SceneNode } from '../layout/scene';
import type { MermaidEdge, MermaidGraph, MermaidNode, MermaidSubgraph } from '../parse/graph';
import type { Drawing } from '../svg/document';
import { element, pointList } from '../svg/element';
import { GRAPH_MARKERS } from '../svg/markers';
import { COLOR, CONNECTOR, CONNECTOR_WIDTH } from '../svg/palette';
import { drawEdgeLabel, drawText, FONT, measureEdgeLabel, measureText, wrapText } from '../svg/text';
import { NODE_SHAPES } from './node-shapes';
import { nodeStyleOf } from './node-style';

/**
 * Shapes with an outline of their own, such as the diamond, need a box much larger than their
 * text, so their labels wrap at 130. The others pass no width.
 */
const labelOf = ({ label, shape }: MermaidNode) =>
  wrapText(label, FONT.node, NODE_SHAPES[shape].outline ? 130 : undefined);
const titleOf = ({ label }: MermaidSubgraph) => label.replaceAll('\n', ' ');

function sceneNodeOf(node: MermaidNode): SceneNode {
  const { outline, sizeFor } = NODE_SHAPES[node.shape];
  return { id: node.id, outline, ...sizeFor(measureText(labelOf(node), FONT.node)) };
}

/** Turns the graph into a tree in which every id stands once. */
function buildScene(graph: MermaidGraph): { items: SceneItem[]; groups: Map<string, MermaidSubgraph> } {
  // A copy, because ids are deleted from it as they find their place and `graph.nodes` is still
  // read later.
  const unplaced = new Map(graph.nodes);
  const groups = new Map<string, MermaidSubgraph>();

  // Titles without Latin letters all yield the same id. An edge to a subgraph also left a node of that id.
  function claimIds(subgraph: MermaidSubgraph): MermaidSubgraph {
    const holdsNamesake = subgraph.nodeIds.includes(subgraph.id);
    // With two subgraphs called `s`, the first keeps `s` and the second becomes `s 1`, from the
    // number of groups so far. A subgraph that lists a node of its own id also takes a suffix,
    // which leaves the plain id to the node.
    const id = groups.has(subgraph.id) || holdsNamesake ? `${subgraph.id} ${groups.size}` : subgraph.id;
    unplaced.delete(id);
    // Registered before the children are claimed, so a child with the same id finds it taken. The
    // stored subgraph keeps its original id, and that is what `drawGroup` writes to `data-id`.
    groups.set(id, subgraph);
    return { ...subgraph, id, children: subgraph.children.map(claimIds) };
  }
  // The first subgraph to ask for a node gets it. Later requests yield an empty list, which
  // `flatMap` drops.
  function take(id: string): SceneNode[] {
    const node = unplaced.get(id);
    unplaced.delete(id);
    return node ? [sceneNodeOf(node)] : [];
  }
  function groupOf(subgraph: MermaidSubgraph): SceneItem {
    // Children are built before this group takes its own nodes, so a node listed in both ends up
    // in the inner group.
    const nested = subgraph.children.map(groupOf);
    const titleWidth = measureText(titleOf(subgraph), FONT.group).width;
    return {
      id: subgraph.id,
      direction: subgraph.direction,
      titleWidth,
      children: [...subgraph.nodeIds.flatMap(take), ...nested],
    };
  }

  // Two full passes: ids must be claimed throughout the tree before a node is taken, or a node
  // standing in for a later subgraph could still be placed.
  const grouped = graph.subgraphs.map(claimIds).map(groupOf);
  // A composite state that was never closed is still the end of its transitions.
  for (const id of graph.edges.flatMap(({ source, target }) => [source, target])) {
    if (!graph.nodes.has(id) && !groups.has(id)) unplaced.set(id, { id, label: id, shape: 'rounded' });
  }
  return { items: [...[...unplaced.values()].map(sceneNodeOf), ...grouped], groups };
}

function drawGroup(subgraph: MermaidSubgraph, box: Box): string {
  return element(
    'g',
    { class: 'group', 'data-id': subgraph.id },
    element('rect', { ...box, rx: 8, fill: 'none', stroke: COLOR.border }),
    drawText(
      titleOf(subgraph),
      { x: box.x + 12, y: box.y + GROUP_TITLE_HEIGHT / 2 + 2 },
      FONT.group,
      'start',
    ),
  );
}

function drawNode(graph: MermaidGraph, node: MermaidNode, box: Box): string {
  const { paint, ink } = nodeStyleOf(graph, node.id);
  return element(
    'g',
    { class: 'node', 'data-id': node.id },
    NODE_SHAPES[node.shape].draw(box, paint),
    drawText(labelOf(node), centerOf(box), { ...FONT.node, color: ink }),
  );
}

function drawEdge(edge: MermaidEdge, { points }: Route): string {
  if (points.length < 2) return '';
  return element('polyline', {
    class: 'edge',
    'data-from': edge.source,
    'data-to': edge.target,
    'data-style': edge.style,
    'data-arrow-start': edge.hasArrowStart,
    'data-arrow-end': edge.hasArrowEnd,
    'data-label': edge.label,
    points: pointList(points),
    ...CONNECTOR,
    'stroke-width': CONNECTOR_WIDTH * (edge.style === 'thick' ? 2 : 1),
    'stroke-dasharray': edge.style === 'dotted' ? '4 4' : undefined,
    'marker-start': edge.hasArrowStart ? 'url(#arrowhead-start)' : undefined,
    'marker-end': edge.hasArrowEnd ? 'url(#arrowhead)' : undefined,
  });
}

export function drawGraph(graph: MermaidGraph): Drawing {
  const { items, groups } = buildScene(graph);
  const edges = graph.edges.map((edge) => ({ ...edge, labelSize: measureEdgeLabel(edge.label) }));
  const placement = placeScene(items, edges, graph.direction);

  const [frames, lines, nodes, labels]: [string[], string[], string[], string[]] = [[], [], [], []];
  for (const [id, box] of placement.boxes) {
    const group = groups.get(id);
    if (group) frames.push(drawGroup(group, box));
    else nodes.push(drawNode(graph, graph.nodes.get(id) ?? { id, label: id, shape: 'rounded' }, box));
  }
  for (const edge of edges) {
    // Routes are looked up by the edge object itself, so this loop must use the same `edges` array
    // that went to `placeScene`.
    const route = placement.routes.get(edge);
    if (!route) continue;
    lines.push(drawEdge(edge, route));
    labels.push(drawEdgeLabel(edge.label, route.labelAt));
  }
  // SVG paints in order: frames lie at the back, nodes cover the line ends, and labels come last
  // so that no line crosses them.
  return {
    bounds: placementBounds(placement),
    markers: GRAPH_MARKERS,
    parts: [...frames, ...lines, ...nodes, ...labels],
  };
}
