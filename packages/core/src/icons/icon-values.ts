export const ICON_EXTENSIONS = ['.svg', '.png', '.jpg', '.jpeg', '.ico', '.webp', '.gif'];

const MAX_EMOJI_LENGTH = 20;
const ELEMENT = String.raw`(?:\p{Emoji_Presentation}|\p{Emoji}\uFE0F|\p{Extended_Pictographic})`;
const EMOJI = new RegExp(String.raw`^${ELEMENT}(?:\u200D${ELEMENT})*$`, 'u');

/** One emoji, or several joined into one by zero-width joiners. */
export function isEmoji(text: string | undefined): boolean {
  return text !== undefined && text.length <= MAX_EMOJI_LENGTH && EMOJI.test(text);
}

export function getEmojiIcon(value: string | undefined): string | undefined {
  return isEmoji(value) ? value : undefined;
}

export function isIconUrl(text: string): boolean {
  return /^https?:\/\//.test(text);
}

/** Inline markup and file paths are not accepted as icon values. */
export function isInvalidIconValue(text: string): boolean {
  return /^[<./]/.test(text);
}
