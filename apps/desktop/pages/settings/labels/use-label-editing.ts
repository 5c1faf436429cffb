/*
 * Supplies the active workspace's label list along with the functions that change it. The changes
 * share one helper that awaits the request, shows a toast on failure and refetches in both cases.
 * A reorder also lays a local order over the fetched list until its own request has settled.
 */
import type { LabelConfig } from '@ostral/core/labels/label-config';
import { useRef, useState } from 'react';
import { resource } from '../../bridge-client/requests';
import { useResource } from '../../stores/data/data-hooks';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { toastFailure } from '../../ui/toast-failure';

/**
 * Covers id, name and icon in list order, so a rename, an addition or a move gives a different
 * string.
 */
const revisionOf = (labels: readonly LabelConfig[]) =>
  JSON.stringify(labels.map(({ id, name, icon }) => [id, name, icon]));

/** The workspace's labels and the changes to them. Each answers whether it worked, and tells the user only if it has not. */
export function useLabelEditing() {
  const workspaceId = useActiveWorkspaceId() ?? '';
  const { data: fetched, loaded, error, refetch } = useResource('labels');
  // A dropped label stays where it was dropped while the request runs, unless the labels change under it.
  const [pendingOrder, setPendingOrder] = useState<{ baseRevision: string; labels: LabelConfig[] }>();
  // Kept in a ref so that calls made from different renders count on the same number.
  const newestReorder = useRef(0);
  const revision = revisionOf(fetched);

  async function attempt(request: Promise<unknown>, failure: string): Promise<boolean> {
    try {
      await request;
      return true;
    } catch (thrown) {
      toastFailure(failure, thrown);
      return false;
    } finally {
      // Awaited before the answer is given, so the list has been requested again by the time a
      // reorder drops its local order.
      await refetch();
    }
  }

  const update = (labelId: string, input: { name?: string; icon?: string }) =>
    resource('labels', 'update', { workspaceId, type: 'update', labelId, input });

  return {
    labels: pendingOrder?.baseRevision === revision ? pendingOrder.labels : fetched,
    loaded,
    error,
    refetch,
    create: (name: string) =>
      attempt(resource('labels', 'create', { workspaceId, input: { name } }), `Failed to create "${name}"`),
    rename: ({ id, name: old }: LabelConfig, name: string) =>
      attempt(update(id, { name }), `Failed to rename "${old}"`),
    changeIcon: ({ id, name }: LabelConfig, icon: string) =>
      attempt(update(id, { icon }), `Failed to update "${name}"`),
    remove: ({ id, name }: LabelConfig) =>
      attempt(resource('labels', 'delete', { workspaceId, labelId: id }), `Failed to delete "${name}"`),
    async reorder(labels: LabelConfig[]): Promise<void> {
      const request = ++newestReorder.current;
      setPendingOrder({ baseRevision: revision, labels });
      const orderedIds = labels.map(({ id }) => id);
      await attempt(
        resource('labels', 'update', { workspaceId, type: 'reorder', orderedIds }),
        'Failed to reorder labels',
      );
      // With two quick drags, request 1 finds the counter at 2 and leaves the second drag's order
      // in place.
      if (request === newestReorder.current) setPendingOrder(undefined);
    },
  };
}
