interface CompanionSprite {
  /** The name of the look, not of the user's companion. */
  label: string;
  idle1: string;
  idle2: string;
  running: string;
  unread: string;
}

export type SpriteVisual = 'idle_1' | 'idle_2' | 'running' | 'unread';

/** Drawn by `scripts/make-companion-sprites.ts`. */
const PICTURES = import.meta.glob<string>('./pictures/*.gif', { eager: true, import: 'default' });

function look(id: string, label: string): [string, CompanionSprite] {
  const picture = (name: string) => PICTURES[`./pictures/${id}-${name}.gif`] ?? '';
  return [
    id,
    {
      label,
      idle1: picture('idle1'),
      idle2: picture('idle2'),
      running: picture('running'),
      unread: picture('unread'),
    },
  ];
}

const DEFAULT_LOOK = look('cat_1', 'Cat 1');

/** By the id that the settings store, in the order in which pickers list them. */
export const COMPANION_SPRITES: ReadonlyMap<string, CompanionSprite> = new Map([
  DEFAULT_LOOK,
  look('cat_2', 'Cat 2'),
  look('cat_3', 'Cat 3'),
  look('cat_4', 'Cat 4'),
  look('cat_5', 'Cat 5'),
  look('chicken_1', 'Chicken'),
  look('crane_1', 'Crane'),
  look('raccoon_1', 'Raccoon'),
  look('dog_1', 'Dog'),
  look('deer_female_1', 'Deer Doe'),
  look('deer_male_1', 'Deer Buck'),
  look('fox_1', 'Fox'),
  look('rabbit_1', 'Rabbit'),
  look('pig_1', 'Pig'),
  look('duck_1', 'Duck'),
]);

export function resolveCompanionSprite(spriteId: string | null | undefined): CompanionSprite {
  return COMPANION_SPRITES.get(spriteId ?? '') ?? DEFAULT_LOOK[1];
}
