/*
 * Defines what the layout takes in, a tree of nodes and groups plus edges between ids, and what it
 * returns as boxes and routes.
 */
import type { Direction } from '../parse/graph';
import type { Box, Outline, Point, Size } from './geometry';

export const GROUP_TITLE_HEIGHT = 24;

export interface SceneNode extends Size {
  id: string;
  outline?: Outline;
}

export interface SceneGroup {
  id: string;
  titleWidth: number;
  direction?: Direction;
  children: SceneItem[];
}

export type SceneItem = SceneNode | SceneGroup;

export interface SceneEdge {
  source: string;
  target: string;
  labelSize?: Size;
}

export interface Route {
  points: Point[];
  labelAt: Point;
}

export interface Placement {
  /** Of nodes and groups alike, by id. */
  boxes: Map<string, Box>;
  /**
   * Keyed by the edge object itself, so parallel edges with equal ends keep separate routes.
   */
  routes: Map<SceneEdge, Route>;
}

export function isGroup(item: SceneItem): item is SceneGroup {
  return 'children' in item;
}

/**
 * Lists each group before its contents, in source order.
 */
export function descendantsOf(items: SceneItem[]): SceneItem[] {
  return items.flatMap((item) => (isGroup(item) ? [item, ...descendantsOf(item.children)] : [item]));
}
