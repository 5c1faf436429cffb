/**
 * Turns a seed into a repeatable stream of numbers from 0 up to, but not including, 1. Both
 * methods draw from that one stream, so the order of calls decides what each gets.
 */
export interface Dice {
  chance(share: number): boolean;
  pick<Option>(options: readonly Option[]): Option;
}

/** The same draws for the same seed. */
export function createDice(seed: number): Dice {
  let state = seed;
  const roll = () => {
    // Mulberry32.
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
  return {
    chance: (share) => roll() < share,
    // With four options, a roll of 0.6 gives index 2.
    pick: <Option>(options: readonly Option[]) => options[Math.floor(roll() * options.length)] as Option,
  };
}
