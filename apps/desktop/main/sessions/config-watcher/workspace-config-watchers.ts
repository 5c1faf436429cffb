/*
 * Watches the files of each workspace folder and turns what changes into log lines, invalidations
 * for the windows and analytics. The watchers live in the context's configWatchers map, keyed by
 * root path, which setup fills and cleanup empties. Edits of a session's sidecar take another way:
 * they go to applySidecarEdit, which updates the live session itself.
 */
import { formatValidationResult } from '@ostral/core/config/validation-result';
import type { ConfigWatcherCallbacks } from '@ostral/shared/config/watcher/callbacks';
import { createConfigWatcher } from '@ostral/shared/config/watcher/config-watcher';
import { loadAllSkills } from '@ostral/shared/skills/skill-storage';
import { getTracer } from '@ostral/shared/telemetry/tracer';
import type { SessionContext } from '../session-context';
import { applySidecarEdit } from './sidecar-edits';

function createWatcherCallbacks(
  context: SessionContext,
  rootPath: string,
  workspaceId: string,
): ConfigWatcherCallbacks {
  // Filled at setup, so the first edit of a skill that was already there is not counted as a
  // creation.
  const knownSkillSlugs = new Set(loadAllSkills(rootPath).map(({ slug }) => slug));

  function invalidate(resource: 'labels' | 'llmConnections' | 'theme' | 'skills', logLine: string): void {
    context.log.info(logLine);
    getTracer()
      .startSpan('config.watch.invalidation', { attributes: { 'config.resource': resource } })
      .end();
    context.services.broadcastInvalidation(resource);
  }

  return {
    onLabelConfigChange: () => invalidate('labels', `Label config changed in ${workspaceId}`),
    onLlmConnectionsChange: () => invalidate('llmConnections', `LLM connections changed in ${workspaceId}`),
    onAppThemeChange: () => invalidate('theme', 'App theme changed'),
    onPresetThemeChange: (themeId) => invalidate('theme', `Preset theme '${themeId}' changed`),
    onValidationError: (file, result) =>
      context.log.warn(`${file} is invalid. ${formatValidationResult(result)}`),
    onSkillsListChange: (skills) =>
      invalidate('skills', `Skills list changed in ${rootPath} (${skills.length} skills)`),
    onSkillChange: (slug, skill) => {
      invalidate('skills', `Skill '${slug}' changed: ${skill ? 'updated' : 'deleted'}`);
      // A new slug is tracked as created on its first change and added to the set, so its second
      // change ends here. A deletion takes it out again, and the same slug can later count as
      // created once more.
      if (skill && knownSkillSlugs.has(slug)) return;
      if (skill) knownSkillSlugs.add(slug);
      else knownSkillSlugs.delete(slug);
      context.services.trackEvent(skill ? 'desktop_skill_created' : 'desktop_skill_deleted', {
        workspace_id: workspaceId,
        skill_slug: slug,
      });
    },
    onSessionSidecarChange: (sessionId, sidecar) => applySidecarEdit(context, sessionId, sidecar),
  };
}

/** Tells the windows about changes to a workspace's files, from now until quit. */
export function setupConfigWatcher(context: SessionContext, rootPath: string, workspaceId: string): void {
  // The folder is the key, so a second call for it keeps the first watcher along with the
  // workspace id that one was given.
  if (context.configWatchers.has(rootPath)) return;
  context.log.info(`Setting up ConfigWatcher for workspace: ${workspaceId} (${rootPath})`);
  context.configWatchers.set(
    rootPath,
    createConfigWatcher(rootPath, createWatcherCallbacks(context, rootPath, workspaceId)),
  );
}

export function cleanupSessionConfigWatchers({ configWatchers, log }: SessionContext): void {
  for (const [rootPath, watcher] of configWatchers) {
    watcher.stop();
    log.info(`Stopped config watcher for ${rootPath}`);
  }
  // Without this, setupConfigWatcher would take the stopped watchers for running ones and return
  // early.
  configWatchers.clear();
}
