const VELOCITY_WINDOW_MS = 80;
const MIN_VELOCITY_SPAN_MS = 10;
const SPRING_FREQUENCY = 22;
const SPRING_MIN_MS = 40;
const SPRING_LIMIT_MS = 700;

export interface PointerSample {
  timeMs: number;
  screenX: number;
}

/** Keeps only the samples that can still count towards a velocity. */
export function addSample(samples: PointerSample[], sample: PointerSample): PointerSample[] {
  return [...samples.filter(({ timeMs }) => sample.timeMs - timeMs <= VELOCITY_WINDOW_MS), sample];
}

/** In pixels per second, positive to the right. A pointer that rested before the release has none. */
export function estimateReleaseVelocity(samples: PointerSample[]): number {
  const [first] = samples;
  const last = samples.at(-1);
  if (!first || !last) return 0;
  const spanMs = last.timeMs - first.timeMs;
  return spanMs < MIN_VELOCITY_SPAN_MS ? 0 : ((last.screenX - first.screenX) * 1000) / spanMs;
}

interface SpringSettle {
  from: number;
  to: number;
  velocity: number;
  onStep(position: number): void;
  onSettled(): void;
}

/** A critically damped spring, stepped on animation frames. Returns what cancels it. */
export function animateSpringSettle({ from, to, velocity, onStep, onSettled }: SpringSettle): () => void {
  const offset = from - to;
  const push = velocity + SPRING_FREQUENCY * offset;
  const startedAt = performance.now();
  let frame = requestAnimationFrame(function step() {
    const elapsedMs = performance.now() - startedAt;
    const seconds = elapsedMs / 1000;
    const decay = Math.exp(-SPRING_FREQUENCY * seconds);
    const remaining = (offset + push * seconds) * decay;
    const isAtRest = Math.abs(remaining) < 0.5 && decay * Math.abs(push) < 5 && elapsedMs > SPRING_MIN_MS;
    if (isAtRest || elapsedMs >= SPRING_LIMIT_MS) {
      onStep(to);
      onSettled();
    } else {
      onStep(to + remaining);
      frame = requestAnimationFrame(step);
    }
  });
  return () => cancelAnimationFrame(frame);
}
