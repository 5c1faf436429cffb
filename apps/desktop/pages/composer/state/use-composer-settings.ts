/*
 * Gathers what the composer needs from the configuration, the workspaces and the window size, with
 * defaults that hold until the configuration is there.
 */
import { useSyncExternalStore } from 'react';
import { useConfig } from '../../stores/data/data-hooks';
import { useWorkspaces } from '../../stores/workspace/workspace-hooks';
import { subscribeToResize } from '../../ui/subscribe-to-resize';

/**
 * A window 500 pixels high allows 330; from 819 up, the limit stays at 540. The result is a plain
 * number, so a resize that leaves it unchanged causes no render.
 */
function computeInputMaxHeight(): number {
  return Math.min(Math.floor(window.innerHeight * 0.66), 540);
}

export function useComposerSettings(workspaceId: string | null | undefined) {
  const config = useConfig().data;
  const { workspaces } = useWorkspaces();
  return {
    autoCapitalisation: config?.autoCapitalisation ?? true,
    sendMessageKey: config?.sendMessageKey ?? 'enter',
    spellCheck: config?.spellCheck ?? false,
    dictationShortcut: config?.dictationToggleShortcut ?? '',
    dictationGatewayConfigured: config?.elevenLabsConfigured,
    workspaceRootPath: workspaces.find(({ id }) => id === workspaceId)?.rootPath,
    inputMaxHeight: useSyncExternalStore(subscribeToResize, computeInputMaxHeight),
  };
}
