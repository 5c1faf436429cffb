import type { FloatingSpriteConfig, FloatingSpriteLayout } from '@ostral/contract/floating-sprite';
import { create } from 'zustand';
import { ipcClient } from '../bridge-client/ipc-client';

interface SpriteState {
  config: FloatingSpriteConfig;
  layout: FloatingSpriteLayout | null;
  /** "restored": it was already open when the page loaded, which is no reason to ask the model. */
  panel: 'closed' | 'opened' | 'restored';
  /** The composer's text, which outlives a panel that is merely closed. */
  draft: string;
}

export const useSpriteStore = create<SpriteState>(() => ({
  config: { hasUnread: false },
  layout: null,
  panel: 'closed',
  draft: '',
}));

export const setDraft = (draft: string) => useSpriteStore.setState({ draft });

export function closePanel(): void {
  useSpriteStore.setState({ panel: 'closed' });
  // The window closes its side by itself when it next hides or moves.
  ipcClient.setFloatingSpritePanelOpen(false).catch(() => {});
}

export function togglePanel(): void {
  if (useSpriteStore.getState().panel !== 'closed') {
    closePanel();
    return;
  }
  useSpriteStore.setState({ panel: 'opened' });
  // A panel that the window does not know of would let every click through.
  ipcClient.setFloatingSpritePanelOpen(true).catch(() => useSpriteStore.setState({ panel: 'closed' }));
}

/** Keeps the store in step with the main process, for the life of the page. */
export function followSpriteWindow(): void {
  ipcClient.onFloatingSpriteConfig((config) => useSpriteStore.setState({ config }));
  ipcClient.onFloatingSpriteLayout((layout) =>
    useSpriteStore.setState((state) => {
      // Only a change counts: a layout that was sent just before a click still says closed.
      const wasCollapsed = state.layout?.panelOpen && !layout.panelOpen;
      return { layout, panel: wasCollapsed ? 'closed' : state.panel };
    }),
  );
  ipcClient.onFloatingSpriteVisibilityChange((visible) => {
    if (!visible) useSpriteStore.setState({ panel: 'closed', draft: '' });
  });
  ipcClient.getFloatingSpritePanelState().then(
    ({ open, layout, config }) =>
      useSpriteStore.setState({ config, ...(layout && { layout }), ...(open && { panel: 'restored' }) }),
    // The pushes bring the same.
    () => {},
  );
}
