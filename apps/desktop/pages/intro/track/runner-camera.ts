/*
 * Turns a lap fraction and a time into a bobbing runner's view of the track, and an aspect ratio
 * into the size of a virtual screen. The lap fraction alone places the runner and sets the
 * heading; the time alone drives the sway, bounce and gaze laid on top. No state is kept, so equal
 * arguments give equal views.
 */
import { lapPosition } from './track-geometry';

type Vector = [x: number, y: number, z: number];

const CAMERA_LANE = 2.5;
const LOOK_AHEAD = 0.005;
const EYE_HEIGHT = 6;
const TARGET_HEIGHT = 18;
const TARGET_DISTANCE = 200;
const STRIDES_PER_SECOND = 2.8;
const BOB = 0.3;
const REFERENCE_SCREEN = { width: 1200, height: 800 };

function normalise([x, y, z]: Vector): Vector {
  const length = Math.hypot(x, y, z) || 1;
  return [x / length, y / length, z / length];
}

function cross([ax, ay, az]: Vector, [bx, by, bz]: Vector): Vector {
  return [ay * bz - az * by, az * bx - ax * bz, ax * by - ay * bx];
}

/** Sines of unrelated frequencies, so that no two strides look the same. */
function strideMotion(seconds: number) {
  const { abs, sin } = Math;
  const phase = seconds * STRIDES_PER_SECOND * 2 * Math.PI;
  return {
    bounce: (abs(sin(phase)) * 0.7 + abs(sin(1.07 * phase + 0.4)) * 0.3) * BOB * 1.2,
    sway: (sin(0.5 * phase) * 0.6 + sin(0.73 * phase + 2.1) * 0.2) * BOB,
    surge: sin(phase + 1.2) * BOB * 0.3,
    gaze: -(sin(phase + 0.8) * 8 + sin(0.73 * phase + 1.5) * 3) * BOB,
  };
}

/** The eye and the view's axes of someone running the track. */
export function runnerCamera(lapFraction: number, seconds: number) {
  const [x, z] = lapPosition(lapFraction, CAMERA_LANE);
  const [aheadX, aheadZ] = lapPosition(lapFraction + LOOK_AHEAD, CAMERA_LANE);
  const [headingX, , headingZ] = normalise([aheadX - x, 0, aheadZ - z]);
  const { bounce, sway, surge, gaze } = strideMotion(seconds);
  const eye: Vector = [x + sway, EYE_HEIGHT + bounce, z + surge];
  // Target minus eye: the target hangs 200 units ahead of the unswayed position, so `x` and `z`
  // cancel and only the sway and surge remain to subtract.
  const forward = normalise([
    TARGET_DISTANCE * headingX - sway,
    TARGET_HEIGHT + gaze - eye[1],
    TARGET_DISTANCE * headingZ - surge,
  ]);
  const right = normalise(cross(forward, [0, 1, 0]));
  // Up needs no normalising, because `right` and `forward` are perpendicular unit vectors.
  return { eye, forward, right, up: cross(right, forward) };
}

/** The smallest screen of this aspect that holds the whole reference screen. */
export function virtualScreen(aspect: number): { width: number; height: number } {
  // Aspect 2 is wider than 1.5, so the height stays 800 and the width grows to 1600; aspect 1
  // keeps the width of 1200 and grows to 1200 high.
  const { width, height } = REFERENCE_SCREEN;
  return aspect > width / height ? { width: height * aspect, height } : { width, height: width / aspect };
}
