import { createTrackRenderer } from './track-renderer';

const LAP_MS = 12_000;

/** Draws on every frame until the returned function is called. Without WebGL2 the canvas stays transparent. */
function runLaps(canvas: HTMLCanvasElement | null): (() => void) | undefined {
  const gl = canvas?.getContext('webgl2', { alpha: true, antialias: true, premultipliedAlpha: true });
  if (!canvas || !gl) return;
  const renderer = createTrackRenderer(gl);

  const sizeObserver = new ResizeObserver(() => {
    const ratio = window.devicePixelRatio || 1;
    canvas.width = canvas.clientWidth * ratio;
    canvas.height = canvas.clientHeight * ratio;
  });
  sizeObserver.observe(canvas);

  const startedAt = performance.now();
  let pendingFrame = requestAnimationFrame(function drawFrame(now) {
    renderer.draw((now - startedAt) / LAP_MS, now / 1000);
    pendingFrame = requestAnimationFrame(drawFrame);
  });

  return () => {
    cancelAnimationFrame(pendingFrame);
    sizeObserver.disconnect();
    renderer.dispose();
  };
}

/** A stadium track, as someone running it sees it. */
export function RunningTrackCanvas() {
  return <canvas ref={runLaps} aria-label="Ostral track" className="block size-full" />;
}
