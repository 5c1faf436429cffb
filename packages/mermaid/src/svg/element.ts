/*
 * Writes SVG markup as strings, with numbers rounded to two decimals.
 */
import type { Point } from '../layout/geometry';

export type Attributes = Record<string, string | number | boolean | undefined>;

export function escapeXml(text: string): string {
  // One pass over the text, so the "&" of a new "&#60;" is not escaped again.
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}

const round = (value: number) => Math.round(value * 100) / 100;

/** Attribute values are escaped here. Children are markup, so diagram text must pass `escapeXml` first. */
export function element(name: string, attributes: Attributes, ...children: string[]): string {
  let markup = `<${name}`;
  for (const [key, value] of Object.entries(attributes)) {
    // Undefined leaves an attribute out, whereas false is written as "false".
    if (value !== undefined)
      markup += ` ${key}="${typeof value === 'number' ? round(value) : escapeXml(String(value))}"`;
  }
  return children.length > 0 ? `${markup}>${children.join('')}</${name}>` : `${markup}/>`;
}

export function pointList(points: Point[]): string {
  return points.map(({ x, y }) => `${round(x)},${round(y)}`).join(' ');
}
