/*
 * Sends the user to the dashboard view of home.
 */
import { navigate } from '../routes/navigation';

export function openTasksDashboard(): void {
  navigate({ kind: 'home', view: 'dashboard' });
}
