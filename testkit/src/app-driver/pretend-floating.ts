import type { FloatingWindow } from '@ostral/host/facets/floating-windows';
import type { HostWindow } from '@ostral/host/facets/windows';

/** A Chromium window cannot hide, fade or let clicks through, so it only remembers that it was told to. */
export function pretendFloating(window: HostWindow): FloatingWindow {
  const state = { visible: false, opacity: 1 };
  return Object.assign(window, {
    showInactive: () => void Object.assign(state, { visible: true }),
    hide: () => void Object.assign(state, { visible: false }),
    isVisible: () => state.visible,
    setOpacity: (opacity: number) => void Object.assign(state, { opacity }),
    getOpacity: () => state.opacity,
    setClickThrough() {},
    setLevel() {},
  });
}
