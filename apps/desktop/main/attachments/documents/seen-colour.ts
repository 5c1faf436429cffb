/** From here on the eye sees a colour. Web pages write in a black such as 212529. */
const LEAST_DIFFERENCE = 12;

/** A colour that says something: no black, grey or white. `rgb` has six digits. */
export function colourIn(rgb = ''): string | undefined {
  const parts = /^[\da-f]{6}$/i.test(rgb)
    ? [0, 2, 4].map((at) => Number.parseInt(rgb.slice(at, at + 2), 16))
    : [0];
  return Math.max(...parts) - Math.min(...parts) < LEAST_DIFFERENCE ? undefined : `#${rgb}`;
}
