import { stat } from 'node:fs/promises';
import { dirname, isAbsolute, join } from 'node:path';
import type { ToolUseBlock } from '@ostral/core/transcript/content-block';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { parseWorkResultToolCall } from '@ostral/core/work-results/work-result';
import { findFolder, isOutOfReach } from '@ostral/shared/files/folder-reach';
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
  // A fork has it in a folder of its own as soon as it goes on, and so has a chat that was moved or restored from a backup.
  const isOfFormerFolder =
    !pathStartsWith(path, own) &&
    (pathStartsWith(path, getWorkspaceSessionsPath(address.workspaceRootPath)) ||
      path.split(/[\\/]/).includes(address.sessionId));
  const isLeft =
    isOfFormerFolder || path === join(own, copyRef) || needsCopy(path, address, workingDirectory);
  return isLeft ? undefined : path;
}

async function isFileThere(path: string): Promise<boolean> {
  const folder = dirname(path);
  await findFolder(folder);
  return (
    !isOutOfReach(folder) &&
    stat(path).then(
      (stats) => stats.isFile(),
      () => false,
    )
  );
}

/**
 * Earlier versions showed every result as a copy, where what the user changed was missing from their own file. Answers the
 * sidecar with the places of those files, as the agent's calls name them, and keeps them there. Where no file is left, the
 * copy is the one that the user has worked with, and stays it.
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
  const named = rows.flatMap(blocksOf).flatMap((block) => {
    if (block.type !== 'tool_use') return [];
    const copy = copies[block.id];
    const originalPath = copy && !copy.originalPath && findPlace(block, copy.ref, address, folder);
    return originalPath ? [{ id: block.id, copy: { ...copy, originalPath } }] : [];
  });
  const areThere = await Promise.all(named.map(({ copy }) => isFileThere(copy.originalPath)));
  const found = Object.fromEntries(
    named.filter((_, index) => areThere[index]).map(({ id, copy }) => [id, copy]),
  );
  if (Object.keys(found).length === 0) return sidecar;
  const withPlaces = (stored: OstralSidecar): OstralSidecar => ({
    ...stored,
    sessionFileRefsByToolUseId: { ...stored.sessionFileRefsByToolUseId, ...found },
  });
  await sidecars.update(address, withPlaces).catch(() => {});
  return withPlaces(sidecar);
}
