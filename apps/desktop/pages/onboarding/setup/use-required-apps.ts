import { invalidateResource } from '../../stores/data/data-store';
import { appToast } from '../../ui/app-toast';

/** An app that the chosen workflow needs. */
export interface RequiredApp {
  slug: string;
  name: string;
  statusLabel: string;
  isConnected: boolean;
  isConnecting: boolean;
  signInExpired: boolean;
  connect: () => void;
}

export function refreshWorkflowsAndApps(): void {
  void invalidateResource('skills');
}

export function useRequiredApps(slugs: string[]): RequiredApp[] {
  return slugs.map((slug) => ({
    slug,
    name: slug,
    statusLabel: 'Not connected',
    isConnected: false,
    isConnecting: false,
    signInExpired: false,
    connect: () =>
      appToast.error(`Could not connect ${slug}`, { description: 'It is not in the list of apps.' }),
  }));
}
