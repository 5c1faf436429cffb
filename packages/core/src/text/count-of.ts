/** "1 task", "2 tasks". Only for nouns whose plural adds an "s". */
export function countOf(count: number, noun: string): string {
  return `${count} ${noun}${count === 1 ? '' : 's'}`;
}
