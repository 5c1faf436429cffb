import type { ThemeRegistration } from 'shiki/core';

type Rgb = readonly number[];

const MIN_CONTRAST = 4.5;

/**
 * Code is drawn on a tint of the application's background, not on the theme's own. `tint` is how far toward the
 * `ink` the least favourable of those surfaces lies.
 */
const SIDES = {
  light: { paper: '#ffffff', ink: [0, 0, 0], tint: 0.12 },
  dark: { paper: '#24292e', ink: [255, 255, 255], tint: 0.08 },
};

const mix = (from: Rgb, to: Rgb, amount: number) =>
  from.map((channel, index) => Math.round(channel + ((to[index] ?? 0) - channel) * amount));

/** A hexadecimal colour of three, four, six or eight digits, as it looks on `under`. */
function parseColour(hex: string, under: Rgb): Rgb {
  const digits = hex.length <= 5 ? hex.slice(1).replace(/./g, '$&$&') : hex.slice(1);
  const channels = (digits.match(/../g) ?? []).map((pair) => Number.parseInt(pair, 16));
  return mix(under, channels, (channels[3] ?? 255) / 255);
}

function luminance(colour: Rgb): number {
  const [red = 0, green = 0, blue = 0] = colour
    .map((channel) => channel / 255)
    .map((value) => (value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4));
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(one: Rgb, other: Rgb): number {
  const ratio = (luminance(one) + 0.05) / (luminance(other) + 0.05);
  return Math.max(ratio, 1 / ratio);
}

/** The theme with each text colour that is too faint moved toward black or white, just far enough to be read. */
export function withReadableColours(theme: ThemeRegistration): ThemeRegistration {
  const { paper, ink, tint } = SIDES[theme.type ?? 'dark'];
  const background = theme.colors?.['editor.background'];
  const surface = mix(parseColour(background?.startsWith('#') ? background : paper, ink), ink, tint);
  const textColours = [
    theme.colors?.['editor.foreground'],
    ...(theme.tokenColors ?? []).map(({ settings }) => settings?.foreground),
  ];

  const colorReplacements: Record<string, string> = {};
  for (const hex of textColours) {
    if (!hex?.startsWith('#')) continue;
    const original = parseColour(hex, surface);
    let colour = original;
    for (let percent = 2; percent <= 100 && contrast(colour, surface) < MIN_CONTRAST; percent += 2)
      colour = mix(original, ink, percent / 100);
    colorReplacements[hex.toLowerCase()] =
      `#${colour.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
  }
  return { ...theme, colorReplacements };
}
