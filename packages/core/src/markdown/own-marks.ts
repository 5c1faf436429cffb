import { withDrawnFigures } from '../text/raised-figures';
import { withMarksOutsideBold } from './bold-marks';
import { withOwnLabels } from './label-marks';
import { withOwnQuotes } from './quote-marks';
import { withWholeCells } from './table-cells';
import { withWholeAddresses } from './whole-addresses';
import { withWholePaths } from './windows-paths';

/**
 * People and models write addresses, quotes, labels, paths, bars in a cell, bold words and raised figures in ways that
 * Markdown has not. This puts them in its own way.
 */
export const inMarkdown = (text: string): string =>
  withMarksOutsideBold(
    withWholeCells(withWholePaths(withOwnLabels(withOwnQuotes(withWholeAddresses(withDrawnFigures(text)))))),
  );
