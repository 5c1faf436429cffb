/*
 * Holds the measurements and colours of the companion's animals, and ties each set to the function
 * that can draw it. `quadruped` and `bird` wrap plain data in a `Look`, so a caller can go through
 * `LOOKS` and draw a pose without knowing which kind of animal it has. Canvas sizes sit beside the
 * data because they must fit it: the canvas drops dots that fall outside, without an error.
 */
import { type Bird, drawBird } from './draw-bird.ts';
import { drawQuadruped, type Quadruped } from './draw-quadruped.ts';
import type { PixelCanvas, Point } from './pixel-canvas.ts';
import type { Pose } from './poses.ts';

interface Look {
  /**
   * Expects a blank canvas for each pose. The alert mark and the outline are added by the caller
   * afterwards.
   */
  draw(canvas: PixelCanvas, pose: Pose): void;
  /** One canvas for all pictures, or one for each animation in turn. */
  sizes: readonly [Point, ...Point[]];
}

/**
 * Leaves x from -13 to 12 and y from 0 to 21 for the figure, as the border is reserved. The rabbit
 * uses the full height: its ears end at 19, and at 21 in a hop of 2.
 */
const SMALL: Look['sizes'] = [[28, 24]];

const quadruped = (animal: Quadruped, sizes = SMALL): Look => ({
  sizes,
  draw: (canvas, pose) => drawQuadruped(canvas, animal, pose),
});

const bird = (animal: Bird, sizes = SMALL): Look => ({
  sizes,
  draw: (canvas, pose) => drawBird(canvas, animal, pose),
});

/**
 * The cats share one build and differ in fur alone. A snout of 0 makes `drawHead` show the face
 * from the front, and the tail, 8 up and 4 back, is of the kind that sways sideways.
 */
const cat = (fur: Pick<Quadruped, 'coat' | 'shade' | 'pale' | 'eye' | 'markings'>) =>
  quadruped({
    ...fur,
    body: [6, 3],
    head: [4, 3],
    legs: 4,
    neck: 5,
    snout: 0,
    ears: { kind: 'pointed', height: 2 },
    tail: { reach: [4, 8], thickness: 2, tip: fur.shade },
  });

/**
 * Both deer spread this and replace only top-level fields, so a change of measurements here moves
 * the two of them, and their canvas sizes have to follow.
 */
const DEER: Quadruped = {
  coat: 'c4864f',
  shade: '96613a',
  pale: 'f6e7cf',
  body: [10, 5],
  head: [3, 3],
  legs: 11,
  neck: 11,
  snout: 3,
  ears: { kind: 'long', height: 3 },
  tail: { reach: [2, 3], thickness: 3, tip: 'f6e7cf' },
};

/**
 * The keys become the start of the GIFs' file names. Sizes follow the order of `ANIMATIONS`, and a
 * missing entry falls back to the first. The doe shows how tight they are: her ears end at 33, at
 * 35 in the highest hop, and a height of 38 takes rows up to 35. A height below 20 also moves the
 * alert mark to x = -12, the leftmost column that the raccoon's last width of 27 can show.
 */
export const LOOKS: Record<string, Look> = {
  cat_1: cat({ coat: 'f2a14a', shade: 'cf762b', pale: 'fdeed6', markings: 'stripes' }),
  cat_2: cat({ coat: '565267', shade: '423f52', pale: '77738a', eye: 'f7dd5c' }),
  cat_3: cat({ coat: 'f7f3ec', shade: 'd5cec6', pale: 'ffffff', eye: '3f7fc4' }),
  cat_4: cat({ coat: 'a5abb8', shade: '737a8b', pale: 'e8ebf0', markings: 'stripes' }),
  cat_5: cat({ coat: 'f8eedd', shade: 'c9772f', pale: 'ffffff', markings: 'patches' }),
  chicken_1: bird({
    plumage: 'fbf6ea',
    wing: 'e3d6bd',
    tail: 'e3d6bd',
    comb: 'e0483f',
    horn: 'f3ae33',
    body: [6, 4],
    head: 3,
    legs: 3,
    neck: 6,
    beak: 2,
    tailRise: 4,
  }),
  crane_1: bird(
    {
      plumage: 'f6f7fa',
      wing: 'cdd3de',
      tail: '565267',
      comb: 'e0483f',
      horn: 'c9a15a',
      body: [7, 4],
      head: 2,
      legs: 11,
      neck: 13,
      beak: 5,
      tailRise: -3,
    },
    [
      [31, 35],
      [31, 35],
      [34, 34],
      [32, 38],
    ],
  ),
  raccoon_1: quadruped(
    {
      coat: '9c9eaa',
      shade: '4b4957',
      pale: 'e8e8ee',
      eye: 'ffffff',
      markings: 'mask',
      body: [4, 2],
      head: [3, 2],
      legs: 2,
      neck: 2,
      snout: 1,
      ears: { kind: 'pointed', height: 1 },
      tail: { reach: [5, 1], thickness: 3, ringed: true },
    },
    [
      [23, 13],
      [21, 13],
      [25, 13],
      [27, 13],
    ],
  ),
  dog_1: quadruped(
    {
      coat: 'dfae66',
      shade: 'a5713a',
      pale: 'fbefd8',
      markings: 'patches',
      body: [9, 4],
      head: [4, 4],
      legs: 6,
      neck: 7,
      snout: 3,
      ears: { kind: 'hanging', height: 3 },
      tail: { reach: [4, 6], thickness: 2, tip: 'fbefd8' },
    },
    [
      [39, 26],
      [39, 26],
      [44, 26],
      [42, 26],
    ],
  ),
  deer_female_1: quadruped({ ...DEER, markings: 'spots' }, [
    [43, 37],
    [43, 37],
    [43, 38],
    [36, 38],
  ]),
  deer_male_1: quadruped({ ...DEER, coat: 'a86f42', shade: '7d4f2f', antlers: 'ead9b5' }, [
    [43, 47],
    [43, 47],
    [46, 47],
    [41, 47],
  ]),
  fox_1: quadruped(
    {
      coat: 'ec7a33',
      shade: '9c4a26',
      pale: 'fff6e9',
      body: [7, 3],
      head: [3, 3],
      legs: 5,
      neck: 5,
      snout: 3,
      ears: { kind: 'pointed', height: 3 },
      tail: { reach: [10, 3], thickness: 5, tip: 'fff6e9' },
    },
    [[38, 23]],
  ),
  rabbit_1: quadruped({
    coat: 'd9c6b0',
    shade: 'b09a83',
    pale: 'fffaf2',
    body: [6, 4],
    head: [3, 3],
    legs: 2,
    neck: 5,
    snout: 1,
    ears: { kind: 'long', height: 5 },
    tail: { reach: [2, 1], thickness: 3, tip: 'ffffff' },
  }),
  pig_1: quadruped({
    coat: 'f6b3bb',
    shade: 'de8794',
    pale: 'fbd3d6',
    body: [7, 5],
    head: [4, 4],
    legs: 3,
    neck: 3,
    snout: 2,
    ears: { kind: 'pointed', height: 1 },
    tail: { reach: [2, 3], thickness: 1, tip: 'de8794' },
  }),
  duck_1: bird({
    plumage: 'cdb79a',
    wing: '8d7257',
    tail: 'f6f1e6',
    hood: '3f9c6b',
    horn: 'f3ae33',
    body: [7, 4],
    head: 3,
    legs: 2,
    neck: 8,
    beak: 4,
    tailRise: 2,
  }),
};
