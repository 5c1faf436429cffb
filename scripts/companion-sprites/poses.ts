export interface Pose {
  /** How far the whole animal is off the ground. */
  hop: number;
  /** How far the head is lowered. */
  nod: number;
  /** From -1 to 1, like `stride`. */
  wag: number;
  stride: number;
  running: boolean;
  blink: boolean;
  /** Shows the mark that says there is something to read. */
  alert: boolean;
}

const AT_REST: Pose = { hop: 0, nod: 0, wag: 0, stride: 0, running: false, blink: false, alert: false };

function animation(delayMs: number, frames: number, pose: (frame: number, wave: number) => Partial<Pose>) {
  const poses = Array.from({ length: frames }, (_, frame) => ({
    ...AT_REST,
    ...pose(frame, Math.sin((2 * Math.PI * frame) / frames)),
  }));
  return { delayMs, poses };
}

export const ANIMATIONS = [
  { name: 'idle1', ...animation(130, 16, (frame, wave) => ({ wag: wave, blink: frame === 11 })) },
  {
    name: 'idle2',
    ...animation(130, 16, (frame, wave) => ({
      wag: -wave / 2,
      nod: Math.round(Math.max(0, wave) * 2),
      blink: frame >= 3 && frame <= 5,
    })),
  },
  {
    name: 'running',
    ...animation(80, 6, (_frame, wave) => ({
      running: true,
      stride: wave,
      wag: wave,
      hop: wave > 0.5 ? 1 : 0,
    })),
  },
  {
    name: 'unread',
    ...animation(130, 8, (frame) => ({
      alert: frame < 6,
      wag: frame % 2 ? 1 : -1,
      hop: [0, 1, 2, 1][frame] ?? 0,
    })),
  },
];
