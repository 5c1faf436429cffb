import type { Rectangle } from '@ostral/contract/rectangle';

export interface ActiveWindow {
  /** The system's window id, as `CaptureFacet` takes it. */
  id: number;
  title?: string;
  /** The page that a browser shows. */
  url?: string;
  bounds: Rectangle;
  owner: { bundleId: string; name: string; processId: number; path: string };
}

export interface WindowTextLimits {
  maxChars: number;
  maxNodes: number;
  maxDepth: number;
  timeoutMs: number;
}

export interface ExtractedWindowText {
  text: string;
  truncated: boolean;
  nodesVisited: number;
  elapsedMs: number;
}

/** Reads other applications' windows. Both calls reject without the Accessibility permission. */
export interface WindowReaderFacet {
  /** The frontmost window of the frontmost application. */
  readActiveWindow(): Promise<ActiveWindow | null>;
  /** The text that the focused window of that process shows. */
  readWindowText(processId: number, limits: WindowTextLimits): Promise<ExtractedWindowText | null>;
}
