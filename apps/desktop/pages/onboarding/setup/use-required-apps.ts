/*
 * Joins the slugs of the apps that a workflow needs with the integrations list and the connections
 * in progress, and gives a row for each with its state and a way to connect it. Rows come in the
 * order of the slugs, and an app missing from the list still gets one. The refresh function
 * invalidates both resources that this setup step builds on.
 */
import { displayNameForSlug } from '@ostral/core/integrations/integration-names';
import { integrationStatusLabel } from '../../sources/integration-status';
import { useIntegrationConnect } from '../../sources/use-integration-connect';
import { useIntegrations } from '../../stores/data/data-hooks';
import { invalidateResource } from '../../stores/data/data-store';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';

/** An app that the chosen workflow needs. */
export interface RequiredApp {
  slug: string;
  name: string;
  statusLabel: string;
  /** The catalog has loaded and does not offer it, so it cannot be connected yet. */
  isUnlisted: boolean;
  isConnected: boolean;
  isConnecting: boolean;
  signInExpired: boolean;
  connect: () => void;
}

/**
 * Both go together, because the suggested workflows depend on the integrations as well as on the
 * skills. Neither refresh is awaited.
 */
export function refreshWorkflowsAndApps(): void {
  void invalidateResource('skills');
  void invalidateResource('integrations');
}

export function useRequiredApps(slugs: string[]): RequiredApp[] {
  const { data: apps, loaded, error } = useIntegrations();
  const { connectingIntegrationIds, onConnectIntegration } = useIntegrationConnect(useActiveWorkspaceId());
  return slugs.map((slug) => {
    const listed = apps.find(({ id }) => id === slug);
    // An app that is not listed gets a name derived from its slug and counts as available.
    const { name = displayNameForSlug(slug), status = 'available' } = listed ?? {};
    const isConnected = status === 'connected';
    // A missing entry proves something only after a load without error. While loading or after a
    // failure the app keeps the label of an available one.
    const isUnlisted = loaded && !error && !listed;
    // The label tests the states in order: connected, then unlisted, then whatever the status
    // itself says. An unlisted app has the default status "available", so its case must come
    // before the last.
    return {
      slug,
      name,
      statusLabel: isConnected ? 'Connected' : isUnlisted ? 'Not installed' : integrationStatusLabel(status),
      isUnlisted,
      isConnected,
      isConnecting: connectingIntegrationIds.has(slug),
      signInExpired: status === 'auth_required',
      // Drops the promise, so a click handler gets nothing back to wait for.
      connect: () => void onConnectIntegration(slug),
    };
  });
}
