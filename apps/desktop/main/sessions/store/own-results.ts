import { isAbsolute, join } from 'node:path';
import type { ToolUseBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { parseWorkResultToolCall } from '@ostral/core/work-results/work-result';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { fromGitBash } from '@ostral/shared/paths/portable-path';
import { needsCopy } from '@ostral/shared/session-tools/presentation/needs-copy';
import { expandStoredPath } from '@ostral/shared/sessions/session-metadata';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import type { OstralSidecar } from '@ostral/shared/sessions/sidecar';
import { getWorkspaceSessionsPath } from '@ostral/shared/workspaces/workspace-paths';
import type { SessionAddress, SidecarStore } from './sidecar-store';

/** Where the result of the call lies, if it lasts there and is not the chat's copy itself. */
function findPlace(
  { name, input }: ToolUseBlock,
  copyRef: string,
  address: SessionAddress,
  workingDirectory: string | undefined,
): string | undefined {
  const result = parseWorkResultToolCall(name, input);
  if (result?.variant !== 'file' || !isAbsolute(result.filePath)) return undefined;
  const path = fromGitBash(result.filePath);
  const own = getSessionPath(address.workspaceRootPath, address.sessionId);
  // A fork has it in a folder of its own as soon as it goes on.
  const isOriginals =
    pathStartsWith(path, getWorkspaceSessionsPath(address.workspaceRootPath)) && !pathStartsWith(path, own);
  const isLeft = isOriginals || path === join(own, copyRef) || needsCopy(path, address, workingDirectory);
  return isLeft ? undefined : path;
}

/**
 * Earlier versions showed every result as a copy, where what the user changed was missing from their own file. Answers the
 * sidecar with the places of those files, as the agent's calls name them, and keeps them there.
 */
export async function findOwnResults(
  sidecars: SidecarStore,
  address: SessionAddress,
  rows: readonly SessionEntry[],
): Promise<OstralSidecar | null> {
  const sidecar = sidecars.read(address);
  const copies = sidecar?.sessionFileRefsByToolUseId;
  if (!copies || Object.values(copies).every(({ originalPath }) => originalPath)) return sidecar;

  const folder = expandStoredPath(sidecar.workingDirectory);
  const found = rows.flatMap(blocksOf).flatMap((block) => {
    if (block.type !== 'tool_use') return [];
    const copy = copies[block.id];
    const originalPath = copy && !copy.originalPath && findPlace(block, copy.ref, address, folder);
    return originalPath ? [[block.id, { ...copy, originalPath }] as const] : [];
  });
  if (found.length === 0) return sidecar;
  const places = { sessionFileRefsByToolUseId: { ...copies, ...Object.fromEntries(found) } };
  await sidecars.update(address, (stored) => ({ ...stored, ...places })).catch(() => {});
  return { ...sidecar, ...places };
}
