/** Underlined blanks are a place to write in, but not the line breaks below an underlined title. */
export const isUnderlinedGap = (text: string) => /^\s*(?:[^\S\n]{2}|\t)\s*$/.test(text);
