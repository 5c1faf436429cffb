/*
 * Keeps the list of open windows in a JSON file in the configuration directory, so that they can
 * be restored. Saving replaces the file in one atomic write. Loading validates in two stages,
 * first the file as a whole and then its windows one by one, and turns older entries into the
 * current shape. Neither direction throws for a disk or format problem: a failed save is logged,
 * and a failed load gives null.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Rectangle } from '@ostral/contract/rectangle';
import { resolvePersistedWindowRoute } from '@ostral/contract/routes/persisted-route';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { atomicWriteJsonSync } from '@ostral/shared/files/atomic-write';
import { readJsonFileSync } from '@ostral/shared/files/read-json';
import { mainLog } from '@ostral/shared/logging/logger';
import { spanSync } from '@ostral/shared/telemetry/spans';
import { z } from 'zod';

export interface SavedWindow {
  type: 'main';
  workspaceId: string;
  bounds: Rectangle;
  route: string;
  /** Focused mode, not keyboard focus. */
  focused?: true;
}

interface WindowStateFile {
  windows: SavedWindow[];
  lastFocusedWorkspaceId?: string;
}

/**
 * A value of the wrong type reads as absent instead of making the whole object invalid.
 */
const optionalText = z.string().optional().catch(undefined);

/**
 * The windows stay unknown at this stage, so one damaged entry can't cost the user the others.
 */
const fileSchema = z.object({ windows: z.array(z.unknown()), lastFocusedWorkspaceId: optionalText });

const entrySchema = z.object({
  type: z.literal('main'),
  workspaceId: z.string(),
  bounds: z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() }),
  route: optionalText,
  /** What older versions saved in place of the route. */
  url: optionalText,
  focused: z.literal(true).optional().catch(undefined),
});

const statePath = () => join(getConfigDir(), 'window-state.json');

/**
 * Gives undefined when the type, workspace or bounds are unusable. The route may be missing,
 * because it is resolved from the route and the older url together.
 */
function normalizeSavedWindow(raw: unknown): SavedWindow | undefined {
  const entry = entrySchema.safeParse(raw).data;
  if (!entry) return undefined;
  const { type, workspaceId, bounds, focused } = entry;
  return {
    type,
    workspaceId,
    bounds,
    route: resolvePersistedWindowRoute(entry.route, entry.url),
    ...(focused && { focused }),
  };
}

export function saveWindowState(state: WindowStateFile): void {
  const path = statePath();
  try {
    spanSync('disk.write.window-state', { 'disk.path': path }, () =>
      atomicWriteJsonSync(path, state, { createParents: true, trailingNewline: false }),
    );
    mainLog.info('[WindowState] Saved window state:', state.windows.length, 'windows');
  } catch (error) {
    mainLog.error('[WindowState] Failed to save window state:', error);
  }
}

export function loadWindowState(): WindowStateFile | null {
  if (!existsSync(statePath())) return null;
  try {
    const file = fileSchema.safeParse(readJsonFileSync(statePath())).data;
    if (!file) {
      mainLog.warn('[WindowState] Invalid window state file, ignoring');
      return null;
    }
    // The empty array makes flatMap drop a rejected entry: three entries with one invalid load as
    // two windows.
    const windows = file.windows.flatMap((entry) => normalizeSavedWindow(entry) ?? []);
    mainLog.info('[WindowState] Loaded window state:', windows.length, 'windows');
    // An empty id becomes undefined, so callers have one form of "none" to check.
    return { windows, lastFocusedWorkspaceId: file.lastFocusedWorkspaceId || undefined };
  } catch (error) {
    mainLog.error('[WindowState] Failed to load window state:', error);
    return null;
  }
}
