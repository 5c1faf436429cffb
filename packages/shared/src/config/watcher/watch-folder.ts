import { readdirSync, statSync, type WatchEventType, watch } from 'node:fs';
import { join } from 'node:path';
import { debug } from '../../logging/debug';
import { normalizePath } from '../../paths/compare-paths';

/** A few milliseconds of work. A workspace can have thousands of session folders. */
const WATCHES_PER_TASK = 100;

export type CloseWatch = () => void;

/** Reports the names of changed entries. Throws when the watch cannot be opened; a later failure only ends it. */
export function watchFolder(
  folder: string,
  onChange: (name: string, event: WatchEventType) => void,
  { recursive = false } = {},
): CloseWatch {
  const watcher = watch(folder, { recursive }, (event, name) => {
    if (name) onChange(name, event);
  });
  watcher.on('error', (error) => debug(`[ConfigWatcher] The watch on ${folder} ended:`, error));
  return () => watcher.close();
}

interface TreeListener {
  /** No wanted folder lies deeper than this many levels below the root. */
  depth: number;
  /** Whether changes inside this folder, given by its segments below the root, can matter. */
  wantsFolder(segments: string[]): boolean;
  onChange(segments: string[]): void;
}

/**
 * Linux has no recursive watch. Node's stand-in for one opens a watch on every file, which for a workspace
 * means every attachment of every session, so there only the wanted folders are watched, one by one.
 */
export function watchTree(root: string, listener: TreeListener): CloseWatch {
  if (process.platform === 'linux') return watchBranch(root, [], listener, false);
  return watchFolder(root, (path) => listener.onChange(normalizePath(path).split('/')), { recursive: true });
}

function watchBranch(root: string, branch: string[], listener: TreeListener, isNew: boolean): CloseWatch {
  const folder = join(root, ...branch);
  const children = new Map<string, CloseWatch>();

  const rewatchChild = (name: string, appeared: boolean) => {
    const segments = [...branch, name];
    if (!listener.wantsFolder(segments)) return;
    children.get(name)?.();
    children.delete(name);
    try {
      if (statSync(join(folder, name), { throwIfNoEntry: false })?.isDirectory()) {
        children.set(name, watchBranch(root, segments, listener, appeared));
      }
    } catch (error) {
      debug(`[ConfigWatcher] Error watching ${join(folder, name)}:`, error);
    }
  };

  let laterWatches: NodeJS.Immediate | undefined;
  const watchChildren = (names: string[]) => {
    for (const name of names.splice(0, WATCHES_PER_TASK)) {
      rewatchChild(name, isNew);
      // What was written into a new folder before its watch opened raised no event.
      if (isNew) listener.onChange([...branch, name]);
    }
    if (names.length > 0) laterWatches = setImmediate(watchChildren, names);
  };

  const closeOwn = watchFolder(folder, (name, event) => {
    if (event === 'rename') rewatchChild(name, true);
    listener.onChange([...branch, name]);
  });
  try {
    if (isNew || branch.length < listener.depth) watchChildren(readdirSync(folder));
  } catch (error) {
    closeOwn();
    throw error;
  }

  return () => {
    clearImmediate(laterWatches);
    closeOwn();
    for (const close of children.values()) close();
  };
}
