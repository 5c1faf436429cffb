/*
 * Gives an entity's icon at once when its value is an emoji, an icon URL or a data URI; otherwise
 * the fallback is drawn while an effect loads a file. The loaded icon goes into a map shared by
 * all users of the hook, and a forced redraw makes the render read it from there.
 */
import { isEmoji, isIconUrl } from '@ostral/core/icons/icon-values';
import { useEffect, useReducer } from 'react';
import { FALLBACK_ICON, type IconDescriptor } from './icon-descriptor';
import { getIconCandidates, type IconLocation, loadIconFile } from './load-icon-file';

export interface IconRequest extends IconLocation {
  entityType: string;
  identifier: string;
}

/** Lives as long as the page, so that a list reads each icon file once. Failures are not kept. */
const loadedIcons = new Map<string, IconDescriptor>();

function iconOfValue(value = ''): IconDescriptor | undefined {
  if (isEmoji(value)) return { kind: 'emoji', value, colorable: false };
  if (isIconUrl(value) || value.startsWith('data:')) return { kind: 'file', value, colorable: false };
  return undefined;
}

export function useEntityIcon({
  entityType,
  identifier,
  workspaceId,
  iconValue,
  iconPath,
  iconDir,
  iconFileName,
}: IconRequest): IconDescriptor {
  const key = `${entityType}:${workspaceId}:${identifier}`;
  const icon = iconOfValue(iconValue) ?? loadedIcons.get(key);
  const isResolved = icon !== undefined;
  const [, redraw] = useReducer((count: number) => count + 1, 0);

  useEffect(() => {
    if (isResolved) return;
    // Cleared on unmount and whenever the request changes, so that a late result neither enters
    // the map nor redraws a component that has moved on.
    let wanted = true;
    const candidates = getIconCandidates({ workspaceId, iconValue, iconPath, iconDir, iconFileName });
    void loadIconFile(workspaceId, candidates).then((loaded) => {
      if (!wanted || !loaded) return;
      loadedIcons.set(key, loaded);
      redraw();
    });
    return () => {
      wanted = false;
    };
  }, [isResolved, key, workspaceId, iconValue, iconPath, iconDir, iconFileName]);

  return icon ?? FALLBACK_ICON;
}
