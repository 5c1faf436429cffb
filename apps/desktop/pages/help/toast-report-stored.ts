/*
 * Tells the user whether a report was sent or only saved locally, going by the backend's list of
 * missing features.
 */
import { useDataStore } from '../stores/data/data-state';
import { appToast } from '../ui/app-toast';

export function toastReportStored(): void {
  const isKeptHere = useDataStore.getState().config?.missingBackendFeatures.includes('support');
  appToast.success(isKeptHere ? 'Report saved on this computer' : 'Report sent');
}
