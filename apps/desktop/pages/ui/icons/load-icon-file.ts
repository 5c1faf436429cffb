import { ICON_EXTENSIONS } from '@ostral/core/icons/icon-values';
import { rpc } from '../../bridge-client/requests';
import type { IconDescriptor } from './icon-descriptor';

export interface IconLocation {
  workspaceId: string;
  iconValue?: string;
  /** A file inside the workspace. */
  iconPath?: string;
  /** A folder inside the workspace. */
  iconDir?: string;
  /** The name to look for in `iconDir`, without an extension. */
  iconFileName?: string;
}

/** Picks the workspace-relative end out of an absolute path. */
const WORKSPACE_FILE = /(?:^|\/)((?:skills|connectors|sources|labels)\/[^/]+\/[^/]+)$/;

export function getIconCandidates({
  iconValue,
  iconPath,
  iconDir,
  iconFileName = 'icon',
}: IconLocation): string[] {
  if (iconDir && iconValue?.startsWith('./')) return [`${iconDir}/${iconValue.slice(2)}`];
  if (iconPath) return [WORKSPACE_FILE.exec(iconPath.replaceAll('\\', '/'))?.[1] ?? iconPath];
  if (iconDir && !iconValue)
    return ICON_EXTENSIONS.map((extension) => `${iconDir}/${iconFileName}${extension}`);
  return [];
}

/** The first of the files that can be read and drawn, or null. */
export async function loadIconFile(
  workspaceId: string,
  candidates: string[],
): Promise<IconDescriptor | null> {
  for (const relativePath of candidates) {
    try {
      const content = await rpc('workspace.readImage', { workspaceId, relativePath });
      if (!content) continue;
      if (content.startsWith('data:')) return { kind: 'file', value: content, colorable: false };
      const { svgToIcon } = await import('./svg-icon');
      return svgToIcon(content);
    } catch {
      // A missing or refused file is the same as no icon.
    }
  }
  return null;
}
