import { useFeatureGate } from '../../stores/data/data-hooks';
import { useDataStore } from '../../stores/data/data-state';

/** The task whose working thread the session is. With tasks turned off there is none. */
export function useSessionTask(sessionId: string) {
  const isEnabled = useFeatureGate('tasksAlpha');
  return useDataStore(({ tasks }) =>
    isEnabled ? tasks.find((task) => task.sessionId === sessionId) : undefined,
  );
}
