const OVERLAY_SLOTS = [
  'dialog-content',
  'drawer-content',
  'dropdown-menu-content',
  'context-menu-content',
  'popover-content',
  'select-content',
];

const OVERLAY_SELECTOR = [
  ...OVERLAY_SLOTS.map((slot) => `[data-slot="${slot}"]`),
  '[role="dialog"]',
  '[role="alertdialog"]',
].join(',');

/** Whether a dialog, menu or popover is open. Escape then belongs to it. */
export function isOverlayOpen(): boolean {
  return document.querySelector(OVERLAY_SELECTOR) !== null;
}
