import { lazy, Suspense } from 'react';
import { useRouteMatch } from '../../routes/navigation';
import { useFeatureGate } from '../../stores/data/data-hooks';

const TasksAgentBar = lazy(async () => ({ default: (await import('./tasks-agent-bar')).TasksAgentBar }));

/** Shows the agent's bar on Home, the Today page and a project's page, and keeps it while the user moves among them. */
export function TasksAgentSlot({ workspaceId }: { workspaceId: string }) {
  const match = useRouteMatch();
  const isEnabled = useFeatureGate('tasksAlpha');
  if (!isEnabled || (match?.kind !== 'home' && match?.kind !== 'today' && match?.kind !== 'project'))
    return null;
  return (
    <Suspense>
      <TasksAgentBar key={workspaceId} workspaceId={workspaceId} match={match} />
    </Suspense>
  );
}
