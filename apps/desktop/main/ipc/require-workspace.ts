/*
 * Looks up a workspace by name or id and throws a `Refusal` when there is none, so callers can use
 * the result without a check.
 */
import type { Workspace } from '@ostral/core/config/stored-config';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { Refusal } from './refusal';

export function requireWorkspace(nameOrId: string): Workspace {
  const workspace = getWorkspaceByNameOrId(nameOrId);
  if (!workspace) throw new Refusal('resource_not_found', 'Workspace not found');
  return workspace;
}
