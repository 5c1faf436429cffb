/**
 * Tells whether the pages run on a Mac, by finding "mac" in the browser's platform name in any
 * letter case, as in "MacIntel".
 */
export function isMac(): boolean {
  return navigator.platform.toLowerCase().includes('mac');
}
