interface PressDetectorOptions {
  thresholdMs: number;
  onSingle: () => void;
  onDouble: () => void;
}

/** A single press is reported only once the time for a second one has passed. */
export function createPressDetector({ thresholdMs, onSingle, onDouble }: PressDetectorOptions) {
  let lastPressAt = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const cancel = () => clearTimeout(timer);

  function press(): void {
    const now = Date.now();
    const delta = now - lastPressAt;
    lastPressAt = now;
    cancel();
    if (delta > 0 && delta < thresholdMs) onDouble();
    else timer = setTimeout(onSingle, thresholdMs);
  }
  return { press, cancel };
}
