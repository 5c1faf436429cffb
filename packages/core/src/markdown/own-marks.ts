import { withMarksOutsideBold } from './bold-marks';
import { withOwnQuotes } from './quote-marks';
import { withWholeCells } from './table-cells';
import { withWholePaths } from './windows-paths';

/** People and models write quotes, bold words, bars in a cell and paths in ways that Markdown has not. This is its own. */
export const inMarkdown = (text: string): string =>
  withMarksOutsideBold(withWholeCells(withWholePaths(withOwnQuotes(text))));
