/*
 * Watches the configuration folder, the themes folder and one workspace, and turns raw file events
 * into calls of the given callbacks. An event is mapped to a key and a handler, and the handler
 * runs once that key has been quiet for a short time. Handlers for global files and for skills
 * live in two helper objects, which remember what was last seen; session and label changes are
 * handled here. Starting opens the watches and records the first state; stopping cancels waiting
 * handlers and closes the watches.
 */
import { mkdirSync } from 'node:fs';
import { debug } from '../../logging/debug';
import { reportError } from '../../logging/error-reporter';
import { mainLog } from '../../logging/logger';
import { perf } from '../../perf/perf';
import { OSTRAL_SIDECAR_FILENAME } from '../../sessions/session-paths';
import { readOstralSidecar } from '../../sessions/sidecar';
import { getWorkspacePath } from '../../workspaces/workspace-paths';
import { getAppThemesDir, getConfigDir } from '../config-dir';
import { getThemeIdOfFile } from '../theme-files';
import type { ConfigWatcherCallbacks } from './callbacks';
import { GlobalChanges } from './global-changes';
import { SkillChanges } from './skill-changes';
import { type CloseWatch, watchFolder, watchTree } from './watch-folder';

const DEBOUNCE_MS = 100;
const SKILL_ICON_FILE = /^icon\.(svg|png|jpe?g)$/i;
const PATH_SEPARATOR = /[/\\]/;

/**
 * Takes the segments below the workspace folder: `sessions` and `sessions/abc` are wanted,
 * `sessions/abc/files` is not, and `labels` is wanted without its subfolders. The deepest match
 * has two segments, which is the `depth` passed to `watchTree`; change both together.
 */
function isWatchedWorkspaceFolder([section, ...below]: string[]): boolean {
  if (section === 'labels') return below.length === 0;
  return (section === 'skills' || section === 'sessions') && below.length <= 1;
}

/** Watches the configuration folder and one workspace, and reports each burst of changes to a file once. */
export class ConfigWatcher {
  private readonly workspaceId: string;
  private readonly workspaceDir: string;
  private readonly globals: GlobalChanges;
  private readonly skills: SkillChanges;
  /**
   * At most one waiting timer for each key; an entry is removed when its timer fires.
   */
  private readonly debounceTimers = new Map<string, NodeJS.Timeout>();
  private readonly watchers: CloseWatch[] = [];
  private isRunning = false;

  constructor(
    workspaceIdOrPath: string,
    private readonly callbacks: ConfigWatcherCallbacks,
  ) {
    // Anything with a slash or backslash is taken as a path, the rest as an id to look up. For
    // `/data/ws` the id becomes `ws`.
    this.workspaceDir = PATH_SEPARATOR.test(workspaceIdOrPath)
      ? workspaceIdOrPath
      : getWorkspacePath(workspaceIdOrPath);
    this.workspaceId = workspaceIdOrPath.split(PATH_SEPARATOR).at(-1) || workspaceIdOrPath;
    this.globals = new GlobalChanges(callbacks);
    this.skills = new SkillChanges(this.workspaceDir, callbacks);
  }

  /**
   * Does nothing while already running, so the watches are not opened twice. Each step has its own
   * error handling, so a failure does not keep the later steps from running.
   */
  start(): void {
    if (this.isRunning) return;
    this.isRunning = true;

    const span = perf.span('configWatcher.start', { workspaceId: this.workspaceId });
    // The steps run in the order written. The workspace folder must exist before it can be
    // watched. The watches open before the scans, so that a change made in between still raises an
    // event; its handler runs from a timer, after this synchronous loop has recorded the first
    // state.
    const steps = {
      ensureDir: () => mkdirSync(this.workspaceDir, { recursive: true }),
      watchGlobalConfigs: () => this.watchGlobalConfigs(),
      watchWorkspaceDir: () => this.watchWorkspaceDir(),
      watchAppThemesDir: () => this.watchAppThemesDir(),
      scanSkills: () => this.skills.scanSkills(),
      scanAppThemes: () => this.globals.scanAppThemes(),
      initLlmConnectionsHash: () => this.globals.initLlmConnectionsHash(),
    };
    for (const [name, step] of Object.entries(steps)) {
      try {
        step();
      } catch (error) {
        // A workspace on an unplugged drive has no folder; its window must open all the same.
        mainLog.warn(`[ConfigWatcher] ${name} failed for ${this.workspaceDir}:`, error);
      }
      span.mark(name);
    }
    span.end();
  }

  stop(): void {
    this.isRunning = false;
    // Without this, a handler already waiting would still call back after the stop.
    for (const timer of this.debounceTimers.values()) clearTimeout(timer);
    this.debounceTimers.clear();
    // `splice` empties the list as it closes the watches, so a later start begins with none.
    for (const close of this.watchers.splice(0)) close();
  }

  private watchGlobalConfigs(): void {
    const handlers = new Map([
      ['config.json', () => this.globals.handleConfigChange()],
      ['preferences.json', () => this.globals.handlePreferencesChange()],
      ['theme.json', () => this.globals.handleAppThemeChange()],
    ]);
    mkdirSync(getConfigDir(), { recursive: true });
    // The folder is watched instead of the files, so a file that does not exist yet or gets
    // replaced is noticed too.
    this.openWatch('global configs', () =>
      watchFolder(getConfigDir(), (name) => {
        const handler = handlers.get(name);
        if (handler) this.debounce(name, handler);
      }),
    );
  }

  private watchWorkspaceDir(): void {
    this.openWatch('workspace directory', () =>
      watchTree(this.workspaceDir, {
        depth: 2,
        wantsFolder: isWatchedWorkspaceFolder,
        onChange: (segments) => this.handleWorkspaceFileChange(segments),
      }),
    );
  }

  private watchAppThemesDir(): void {
    mkdirSync(getAppThemesDir(), { recursive: true });
    this.openWatch('app themes directory', () =>
      watchFolder(getAppThemesDir(), (name) => {
        const id = getThemeIdOfFile(name);
        // The key includes the theme id, so edits to two themes at once are both reported.
        if (id) this.debounce(`preset-theme:${id}`, () => this.globals.handlePresetThemeChange(id));
      }),
    );
  }

  /** A watch that cannot be opened is left out; the others go on. */
  private openWatch(description: string, open: () => CloseWatch): void {
    try {
      this.watchers.push(open());
    } catch (error) {
      debug(`[ConfigWatcher] Error watching ${description}:`, error);
    }
  }

  /**
   * Segments decide the handler: `skills/demo` checks the list of skills, while
   * `skills/demo/SKILL.md` reloads that one skill. An event on a section folder itself has no name
   * and is ignored.
   */
  private handleWorkspaceFileChange([section, name, file]: string[]): void {
    if (!name) return;
    if (section === 'skills') {
      if (file === undefined) this.debounce('skills-dir', () => this.skills.handleSkillsDirChange());
      else if (file === 'SKILL.md') this.debounce(`skill:${name}`, () => this.skills.handleSkillChange(name));
      else if (SKILL_ICON_FILE.test(file))
        this.debounce(`skill-icon:${name}`, () => this.skills.handleSkillChange(name));
    } else if (section === 'sessions' && file === OSTRAL_SIDECAR_FILENAME) {
      this.debounce(`session-sidecar:${name}`, () => this.handleSessionSidecarChange(name));
    } else if (section === 'labels' && name === 'config.json') {
      this.debounce('labels-config', () => this.callbacks.onLabelConfigChange?.(this.workspaceId));
    }
  }

  private handleSessionSidecarChange(sessionId: string): void {
    const sidecar = readOstralSidecar(this.workspaceDir, sessionId);
    if (sidecar) this.callbacks.onSessionSidecarChange?.(sessionId, sidecar);
  }

  /**
   * Every call restarts the wait for its key and replaces the handler: events at 0, 40 and 80 ms
   * lead to one run at about 180 ms.
   */
  private debounce(key: string, handler: () => void): void {
    clearTimeout(this.debounceTimers.get(key));
    const run = () => {
      this.debounceTimers.delete(key);
      try {
        handler();
      } catch (error) {
        // Thrown from a timer it would end the process, over a file that somebody edited.
        reportError(error, { 'error.type': 'config_watcher_handler_failed' });
      }
    };
    this.debounceTimers.set(key, setTimeout(run, DEBOUNCE_MS));
  }
}

/**
 * The watcher is already running when returned; the caller must call `stop` to release its
 * watches.
 */
export function createConfigWatcher(
  workspaceIdOrPath: string,
  callbacks: ConfigWatcherCallbacks,
): ConfigWatcher {
  const watcher = new ConfigWatcher(workspaceIdOrPath, callbacks);
  watcher.start();
  return watcher;
}
