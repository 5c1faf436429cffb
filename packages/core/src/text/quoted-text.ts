/**
 * What others wrote (mails, pages, messages, file names, a server's output) enters a prompt or a tool's answer through
 * one of these, so that it cannot pass for the words of the user or the application. That such a text includes no
 * file by "@path" and runs no "/command" is seen to where messages are handed to the engine.
 */

/** With the white space around it. Looking from its start alone saves a long run of spaces from taking quadratic time. */
const LINE_BREAK = /(?:(?<!\s)\s+)?[\n\r\v\f\u0085\u2028\u2029]\s*/g;
/** Nearly all tags of the application and the engine have such a mark in their names, and HTML's have none. */
const SPECIAL_TAG = /<(?=\s*(?:\/\s*)?(?:[a-z]+[_-]|accounts\b))/gi;

/** Takes the meaning from tags by which the model knows where the application speaks. */
export function withoutSpecialTags(text: string): string {
  return text.replace(SPECIAL_TAG, '&lt;');
}

/** On one line, so that no part of it reads as a line of its own. */
export function onOneLine(text: string): string {
  return withoutSpecialTags(text.trim().replace(LINE_BREAK, ' ⏎ '));
}

/** A name or title, in quotes that it cannot close. */
export function quoteName(name: string): string {
  return JSON.stringify(onOneLine(name));
}

/** A longer text, between marks that it can neither close nor repeat. */
export function quoteText(text: string): string {
  return `<quoted_text>\n${withoutSpecialTags(text)}\n</quoted_text>`;
}
