/** Runs the callback once after `ms` milliseconds. Returns the function that cancels it. */
export function delay(callback: () => void, ms: number): () => void {
  const timer = setTimeout(callback, ms);
  return () => clearTimeout(timer);
}

export function sleep(ms: number): Promise<void> {
  return new Promise((resolve) => delay(resolve, ms));
}
