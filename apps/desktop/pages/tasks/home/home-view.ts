import { navigate } from '../../routes/navigation';
import { storageKeys } from '../../storage/storage-keys';
import { hasStoredValue, readStoredValue, writeStoredValue } from '../../storage/stored-value';

export type HomeView = 'list' | 'dashboard';
export type TaskStateFilter = 'all' | 'time';

export const prefersDashboard = () => readStoredValue<string>(storageKeys.homeView, 'list') === 'dashboard';

/** Shows the view, and remembers it as the one that Home opens in. */
export function switchHomeView(view: HomeView): void {
  writeStoredValue(storageKeys.homeView, view);
  navigate(view === 'dashboard' ? { kind: 'home', view } : { kind: 'home' });
}

/** Earlier versions called the by-time view "schedule", and kept it under another key. */
export function readTaskStateFilter(): TaskStateFilter {
  const { homeTaskStateFilter: key, homeTodoGroupBy: legacyKey } = storageKeys;
  const stored = readStoredValue<string>(hasStoredValue(key) ? key : legacyKey, '');
  return stored === 'time' || stored === 'schedule' ? 'time' : 'all';
}
