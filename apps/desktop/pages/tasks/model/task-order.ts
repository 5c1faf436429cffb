import { useMemo } from 'react';
import { create } from 'zustand';
import { storageKeys } from '../../storage/storage-keys';
import { readStoredValue, writeStoredValue } from '../../storage/stored-value';
import { useStoredList } from '../../storage/use-stored-list';
import { useActiveWorkspaceId } from '../../stores/workspace/workspace-state';
import { sectionIdOf } from './project-sections';

/** Task ids by section id, first shown first. */
export type TaskOrders = Readonly<Record<string, readonly string[]>>;

const useWriteCount = create(() => 0);

/** The arrangements that the user made by hand in one workspace. Without a workspace it is inert. */
export function taskOrderOf(workspaceId: string | null) {
  const scopeOf = (sectionId: string) => `${workspaceId}:${sectionId}`;

  function getOrder(sectionId: string): string[] {
    return workspaceId ? readStoredValue<string[]>(storageKeys.focusTaskOrder, [], scopeOf(sectionId)) : [];
  }

  function write(orders: TaskOrders): void {
    if (!workspaceId) return;
    for (const [sectionId, taskIds] of Object.entries(orders))
      writeStoredValue(storageKeys.focusTaskOrder, taskIds, scopeOf(sectionId));
    useWriteCount.setState((count) => count + 1);
  }

  /** Answers the undo. */
  function setOrders(orders: TaskOrders): () => void {
    const before = Object.fromEntries(Object.keys(orders).map((id) => [id, getOrder(id)]));
    write(orders);
    return () => write(before);
  }

  /** Answers the undo. */
  function moveTaskToProjectTop(taskId: string, from: string | null, to: string | null): () => void {
    const [source, destination] = [sectionIdOf(from), sectionIdOf(to)];
    const without = (sectionId: string) => getOrder(sectionId).filter((id) => id !== taskId);
    return setOrders(
      source === destination
        ? {}
        : { [source]: without(source), [destination]: [taskId, ...without(destination)] },
    );
  }

  return { getOrder, setOrders, moveTaskToProjectTop };
}

/** A new record after every write, so that whatever is derived from it is read again. */
export function useTaskOrder() {
  const workspaceId = useActiveWorkspaceId();
  const version = useWriteCount();
  return useMemo(() => ({ ...taskOrderOf(workspaceId), version }), [workspaceId, version]);
}

export const useSectionOrder = () => useStoredList(storageKeys.focusSectionOrder, useActiveWorkspaceId());
