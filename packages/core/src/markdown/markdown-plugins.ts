import remarkGfm from 'remark-gfm';
import remarkMath from 'remark-math';
import type { PluggableList } from 'unified';
import { withDefinitions } from './definitions';
import { withGapsAsText } from './gaps-as-text';
import { withListMarksAsText } from './list-marks';
import { withModelMarkdown } from './model-markdown';
import { withNumbersAsText } from './point-numbers';
import { withProductsAsText } from './products-as-text';
import { withStruckWords } from './struck-words';
import { withTearOffLines } from './tear-off-lines';
import { withTextDirection } from './text-direction';
import { withTextAsTyped } from './typed-text';
import { withWrittenLines } from './written-lines';

// A single tilde stands in a range such as "5~10".
const GFM: PluggableList = [
  [remarkGfm, { singleTilde: false }],
  withStruckWords,
  withGapsAsText,
  withTearOffLines,
];

/** How the window and the page of a shared chat read what a person typed. */
export const TYPED_TEXT: PluggableList = [...GFM, withTextAsTyped, withProductsAsText];

/** How any Markdown is read: signs that are not meant as marks stay. */
export const AS_MEANT: PluggableList = [...GFM, withProductsAsText, withDefinitions, withListMarksAsText];

/** How they read a document that the agent wrote, or a person in Markdown. */
export const DOCUMENT: PluggableList = [
  ...AS_MEANT,
  // Behind those that look up a place in the text that is parsed.
  withModelMarkdown,
  // A single dollar sign is money.
  [remarkMath, { singleDollarTextMath: false }],
];

/** How they read what the agent says. */
export const ANSWER: PluggableList = [...DOCUMENT, withWrittenLines];

/** What becomes of the HTML of them all. */
export const HTML: PluggableList = [withTextDirection, withNumbersAsText];
