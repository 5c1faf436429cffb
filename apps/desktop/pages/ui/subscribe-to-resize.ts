/**
 * Calls the listener on window resizes until the returned function is called.
 */
export function subscribeToResize(listener: () => void): () => void {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}
