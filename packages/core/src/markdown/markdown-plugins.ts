import withCjkWords from 'remark-cjk-friendly/parseOnly';
import remarkGfm from 'remark-gfm';
import remarkMath from 'remark-math';
import type { PluggableList } from 'unified';
import { withModelMarkdown } from './model-markdown';
import { withPlainSigns } from './plain-signs';
import { withNumbersAsText } from './point-numbers';
import { withTextDirection } from './text-direction';
import { withTextAsTyped } from './typed-text';
import { withWrittenLines } from './written-lines';
import { withWrittenNumbers } from './written-numbers';

/** GitHub Flavored Markdown with math. */
export const STANDARD: PluggableList = [
  // A single tilde stands in a range such as "5~10".
  [remarkGfm, { singleTilde: false }],
  // A single dollar sign is money.
  [remarkMath, { singleDollarTextMath: false }],
  // Chinese, Japanese and Korean set no blank beside bold words, as in "**「重点」**は".
  withCjkWords,
];

/** How what the agent writes, and what a document holds, is read everywhere. */
export const MARKDOWN: PluggableList = [...STANDARD, withPlainSigns, withModelMarkdown, withWrittenNumbers];

/** The same for a message, whose lines end where they were ended. */
export const MESSAGE: PluggableList = [...MARKDOWN, withWrittenLines];

/** What a person typed in a message stays as they typed it. */
export const TYPED_TEXT: PluggableList = [remarkGfm, withTextAsTyped];

/** What becomes of the HTML of them all. */
export const HTML: PluggableList = [withTextDirection, withNumbersAsText];
