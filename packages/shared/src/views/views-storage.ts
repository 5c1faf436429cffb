/*
 * Keeps a workspace's session list views in `views.json`. Loading returns the file's content, and
 * if there is no file it first creates one from old smart labels or from the defaults. Listing
 * falls back to the defaults for an unreadable file without touching it; saving moves such a file
 * aside before writing. Since loading can write, even a first listing may change the disk.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { isRecord } from '@ostral/core/json/is-record';
import { getDefaultViews, type SessionListView } from '@ostral/core/sessions/session-list-view';
import { atomicWriteJsonSync } from '../files/atomic-write';
import { readJsonFileSync } from '../files/read-json';
import { setAside } from '../files/set-aside';
import { debug } from '../logging/debug';

const VIEWS_FILE = 'views.json';

interface ViewsConfig {
  version: number;
  /**
   * May be absent: such a file still counts as valid and lists no views.
   */
  views?: SessionListView[];
}

/**
 * A function, so that the defaults are built anew for each use.
 */
const defaultConfig = (): ViewsConfig => ({ version: 1, views: getDefaultViews() });

const hasViewId = (view: unknown): view is SessionListView =>
  isRecord(view) && typeof view.id === 'string' && view.id !== '';
// Views are stored as the pages or the user wrote them; the pages cope with a malformed member.
const isViewsConfig = (content: unknown): content is ViewsConfig =>
  isRecord(content) && Array.isArray(content.views ?? []);

function saveViewsConfig(workspaceRootPath: string, config: ViewsConfig): void {
  try {
    atomicWriteJsonSync(join(workspaceRootPath, VIEWS_FILE), config, { trailingNewline: false });
  } catch (error) {
    debug('[saveViewsConfig] Failed to save config:', error);
    // Rethrown so that a save does not seem to succeed. The migration catches it; seeding and
    // `saveViews` pass it to their callers.
    throw error;
  }
}

/** Views replaced the smart labels of the label file. */
function migrateFromSmartLabels(workspaceRootPath: string): ViewsConfig | undefined {
  const labelsPath = join(workspaceRootPath, 'labels', 'config.json');
  let config: ViewsConfig | undefined;
  try {
    const labelFile = readJsonFileSync(labelsPath);
    if (!isRecord(labelFile)) return undefined;
    const { smartLabels, ...rest } = labelFile;
    if (!Array.isArray(smartLabels)) return undefined;
    // Entries without a usable id are dropped. `smart-urgent` becomes `view-urgent`, and an id
    // without that prefix stays as it is.
    const views = smartLabels
      .filter(hasViewId)
      .map((view) => ({ ...view, id: view.id.replace(/^smart-/, 'view-') }));
    saveViewsConfig(workspaceRootPath, { version: 1, views });
    // Set only after the save, so a failed write returns undefined and the caller goes on to seed
    // defaults. The label file comes last: if the order were reversed, a failure in between would
    // lose the smart labels.
    config = { version: 1, views };
    atomicWriteJsonSync(labelsPath, rest, { trailingNewline: false });
  } catch {
    // Views that were saved stand, even when the label file could not be tidied.
  }
  return config;
}

/** Null for a file that is there but cannot be read. */
function loadViewsConfig(workspaceRootPath: string): ViewsConfig | null {
  const path = join(workspaceRootPath, VIEWS_FILE);
  // Only a missing file leads to migration or seeding. One that exists but is broken gives null,
  // so its content is not overwritten here.
  if (!existsSync(path)) {
    const migrated = migrateFromSmartLabels(workspaceRootPath);
    if (migrated) {
      debug('[loadViewsConfig] Migrated from legacy smartLabels');
      return migrated;
    }
    debug('[loadViewsConfig] No config found, seeding with default views');
    const seeded = defaultConfig();
    saveViewsConfig(workspaceRootPath, seeded);
    return seeded;
  }
  try {
    const content = readJsonFileSync(path);
    return isViewsConfig(content) ? content : null;
  } catch (error) {
    debug('[loadViewsConfig] Failed to parse config:', error);
    return null;
  }
}

export function listViews(workspaceRootPath: string): SessionListView[] {
  // Malformed members are hidden from the list but stay in the file.
  return (loadViewsConfig(workspaceRootPath) ?? defaultConfig()).views?.filter(hasViewId) ?? [];
}

export function saveViews(workspaceRootPath: string, views: SessionListView[]): void {
  const config = loadViewsConfig(workspaceRootPath);
  // The write below replaces all views, so a file that is unreadable or holds members without an
  // id is set aside first, to keep what would be lost.
  if (!config || config.views?.some((view) => !hasViewId(view)))
    setAside(join(workspaceRootPath, VIEWS_FILE));
  // Spreading the loaded config keeps its version and any other fields; only `views` is replaced.
  saveViewsConfig(workspaceRootPath, { ...(config ?? defaultConfig()), views });
}
