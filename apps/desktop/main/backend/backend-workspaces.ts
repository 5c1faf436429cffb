/*
 * Fetches the workspace list from the backend and checks its shape, so that a caller gets either
 * typed workspaces or the HTTP status of a refusal.
 */
import { z } from 'zod';
import type { BackendFetch } from './backend-fetch';

const backendWorkspace = z.object({
  id: z.string().min(1),
  name: z.string(),
  orgId: z
    .string()
    .nullish()
    .transform((orgId) => orgId ?? undefined),
});

export type BackendWorkspace = z.infer<typeof backendWorkspace>;

export async function fetchBackendWorkspaces(
  backendFetch: BackendFetch,
): Promise<{ ok: true; workspaces: BackendWorkspace[] } | { ok: false; status: number }> {
  const response = await backendFetch('/api/v1/workspaces');
  if (!response.ok) return { ok: false, status: response.status };
  // A body that does not fit the schema makes `parse` throw, so a malformed success rejects and
  // does not come back as `ok: false`.
  return { ok: true, workspaces: backendWorkspace.array().parse(await response.json()) };
}

/** The organisation whose team memory is synced. */
export function findOrgId(workspaces: BackendWorkspace[]): string | undefined {
  return workspaces.find((workspace) => workspace.orgId)?.orgId;
}
