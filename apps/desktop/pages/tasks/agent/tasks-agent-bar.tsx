/*
 * Puts the agent's sprite, its menu and its staged changes beside the task lists. The route
 * decides which open tasks form the scope, `useSuggestions` turns that scope into plans for the
 * menu, and a picked plan goes to `stageSuggestion` while a typed query goes to `askAgent`. The
 * staging store then drives what appears next to the rail: the card stack when its status is
 * `ready`, the pill for any other status. While something is staged, the sprite's button discards
 * it instead of opening the menu.
 */
import type { WindowRouteMatch } from '@ostral/contract/routes/window-route';
import { resolveHeartbeatSettings } from '@ostral/core/heartbeat/resolve-settings';
import { useEffect, useMemo, useState } from 'react';
import { CompanionPicture } from '../../heartbeat/companion/companion-picture';
import { useResource } from '../../stores/data/data-hooks';
import { isPlaceholder } from '../../stores/data/task-cache';
import { cn } from '../../ui/cn';
import { Popover, PopoverPanel, PopoverTrigger } from '../../ui/popover';
import { WithTooltip } from '../../ui/tooltip';
import { isOpenTask, selectTodayTasks } from '../model/section-tasks';
import { useSectioning } from '../model/use-sectioning';
import { taskStaging, useTaskStaging } from '../staging/task-staging-store';
import { AgentMenuPanel } from './agent-menu-panel';
import { askAgent, stageSuggestion } from './ask-agent';
import { BulkOpCardStack } from './bulk-op-card-stack';
import { StagingPill } from './staging-pill';
import { isHighImpact } from './suggestion-request';
import { railAnchor, TasksAgentRail } from './tasks-agent-rail';
import { useRecentProjects } from './use-recent-projects';
import { reportSpriteRect, useIsSpriteFloating } from './use-sprite-dock';
import { type AgentScope, useSuggestions } from './use-suggestions';

interface TasksAgentBarProps {
  workspaceId: string;
  /**
   * `TasksAgentSlot` narrows the route to these three kinds before it renders the bar, so no other
   * route has to be handled here.
   */
  match: Extract<WindowRouteMatch, { kind: 'home' | 'today' | 'project' }>;
}

/**
 * Only a project page passes a `projectId`, so on Home and Today tasks of any project get through
 * the filter. A project with the id `p1` gets the key `project:p1` and so has its own suggestions,
 * while both Home views share the key `home`.
 */
function useAgentScope(workspaceId: string, kind: string, projectId: string | undefined): AgentScope {
  const { data: all } = useResource('tasks');
  const sectioning = useSectioning();
  // `useSuggestions` memoizes on the `tasks` array, so a new array on each render would make it
  // compute the signature again every time.
  return useMemo(() => {
    const inView = kind === 'today' ? selectTodayTasks(all, sectioning) : all;
    const tasks = inView.filter(
      (task) => isOpenTask(task) && !isPlaceholder(task) && (!projectId || task.projectId === projectId),
    );
    return { workspaceId, key: projectId ? `project:${projectId}` : kind, tasks };
  }, [workspaceId, kind, projectId, all, sectioning]);
}

/** The agent beside the task lists. */
export function TasksAgentBar({ workspaceId, match }: TasksAgentBarProps) {
  const projectId = match.kind === 'project' ? match.projectId : undefined;
  const scope = useAgentScope(workspaceId, match.kind, projectId);
  const { data: settings } = useResource('heartbeatSettings');
  const { loaded } = useResource('tasks');
  const staging = useTaskStaging();
  const [isMenuOpen, setMenuOpen] = useState(false);
  // Nothing is asked before the tasks have loaded, and then only if the menu is open or the
  // heartbeat settings are there.
  const { suggestions, isLoading } = useSuggestions(scope, {
    isEnabled: loaded && (isMenuOpen || settings !== null),
    isMenuOpen,
  });
  const { recents, clearRecents } = useRecentProjects(workspaceId, projectId);
  const companion = settings && resolveHeartbeatSettings(settings, workspaceId, settings.defaults);
  const anchor = railAnchor(recents.length);
  const label = staging ? 'Discard staged changes' : `Ask ${companion?.spriteName ?? 'the agent'}`;
  const isSpriteFloating = useIsSpriteFloating();

  // The cleanup hides the staging of the old workspace before the next one is shown, and also when
  // the bar unmounts.
  useEffect(() => {
    taskStaging.show(workspaceId);
    return taskStaging.hide;
  }, [workspaceId]);
  // A menu that was open when the sprite left would otherwise stay open beside the dimmed picture.
  useEffect(() => {
    if (isSpriteFloating) setMenuOpen(false);
  }, [isSpriteFloating]);

  // With changes staged, a request to open only clears them, and it takes another click to open
  // the menu. Requests to close go straight through.
  function handleOpenChange(open: boolean): void {
    if (open && staging) taskStaging.clearStaging();
    else setMenuOpen(open);
  }

  const sprite = (
    <Popover open={isMenuOpen} onOpenChange={handleOpenChange}>
      <WithTooltip content={label} side="top">
        <PopoverTrigger
          aria-label={label}
          className="focus-ring relative size-9 shrink-0 rounded-full transition-transform hover:scale-110"
        >
          <CompanionPicture
            ref={reportSpriteRect}
            spriteId={companion?.spriteId}
            className={cn('size-9 transition-opacity', isSpriteFloating && 'opacity-30')}
          />
          {!staging && suggestions.some(isHighImpact) && (
            <span className="absolute top-0 right-0 size-2 rounded-full bg-accent" />
          )}
        </PopoverTrigger>
      </WithTooltip>
      <PopoverPanel
        side="left"
        align="start"
        sideOffset={12}
        aria-label="Agent actions"
        className="bg-transparent! p-0 shadow-none! backdrop-filter-none!"
        // The field takes the focus itself.
        onOpenAutoFocus={(event) => event.preventDefault()}
      >
        <AgentMenuPanel
          suggestions={suggestions}
          isLoading={isLoading}
          workspaceId={workspaceId}
          onPickSuggestion={(suggestion) => {
            stageSuggestion(workspaceId, suggestion);
            setMenuOpen(false);
          }}
          onQuery={(text) => {
            void askAgent(scope, text);
            setMenuOpen(false);
          }}
        />
      </PopoverPanel>
    </Popover>
  );

  return (
    <>
      <TasksAgentRail
        sprite={sprite}
        view={match.kind === 'home' ? (match.view ?? 'list') : undefined}
        recents={recents}
        currentProjectId={projectId}
        onClearRecents={clearRecents}
      />
      {staging?.status === 'ready' && (
        <BulkOpCardStack workspaceId={workspaceId} staging={staging} anchor={anchor} />
      )}
      {staging && staging.status !== 'ready' && (
        <StagingPill
          staging={staging}
          anchor={anchor}
          onCancel={() => {
            // Opens the menu directly, because `handleOpenChange(true)` would still see the
            // `staging` of this render and clear again instead of opening.
            taskStaging.clearStaging();
            setMenuOpen(true);
          }}
        />
      )}
    </>
  );
}
