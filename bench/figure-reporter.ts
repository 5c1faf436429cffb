/*
 * Gathers the figures that the measurements attach to their test results and prints them as one
 * table when the run ends. Figures pile up in a private list as tests finish, and are put into the
 * order of LIMITS only at the end. Errors are printed as they arrive.
 */
import { availableParallelism, loadavg } from 'node:os';
import type { Reporter, TestCase, TestError, TestResult } from '@playwright/test/reporter';
import { FIGURE_ATTACHMENT, type Figure, LIMITS } from './figure';

const ratioOf = ({ work, floor }: Figure) => Number((work / floor).toFixed(2));

function toRow(figure: Figure): string[] {
  const { name, unit, work, floor } = figure;
  const amounts = [work, floor].map((amount) => `${amount.toFixed(1)} ${unit}`);
  // The verdict uses the exact ratio, not the rounded one: at a limit of 1.5, a ratio of 1.504 is
  // shown as 1.50 and still missed.
  const verdict = work / floor <= LIMITS[name] ? 'met' : 'MISSED';
  return [name, ...amounts, ratioOf(figure).toFixed(2), String(LIMITS[name]), verdict];
}

function printTable(figures: Figure[]): void {
  const rows = [['name', 'work', 'floor', 'ratio', 'at most'], ...figures.map(toRow)];
  for (const [name = '', ...cells] of rows) {
    console.log(name.padEnd(10) + cells.map((cell) => cell.padStart(12)).join(''));
  }
}

/**
 * Prints every figure beside its floor. A miss is only reported; a measurement that breaks fails the run.
 * @public Playwright loads it.
 */
export default class FigureReporter implements Reporter {
  readonly #figures: Figure[] = [];

  onTestBegin({ title }: TestCase): void {
    console.log(`Measuring ${title}…`);
  }

  onTestEnd(_test: TestCase, { attachments, errors }: TestResult): void {
    for (const error of errors) this.onError(error);
    for (const { name, body } of attachments) {
      // The body arrives as a Buffer, so String decodes it before the JSON is parsed. Attachments
      // with other names are passed over.
      if (name === FIGURE_ATTACHMENT) this.#figures.push(JSON.parse(String(body)));
    }
  }

  onError(error: TestError): void {
    console.error(error.stack ?? error.message);
  }

  onEnd(): void {
    // A limit without a figure adds no row, so a run of only some benchmarks prints a shorter
    // table.
    const figures = Object.keys(LIMITS).flatMap((name) => this.#figures.filter((one) => one.name === name));
    console.log(`\nLoad average ${loadavg()[0]?.toFixed(1)} on ${availableParallelism()} processors`);
    printTable(figures);
    if (process.env.OSTRAL_BENCH_JSON !== '1') return;
    // Maps each name to its rounded ratio. If a name was measured twice, the table shows both rows
    // but the later ratio wins here.
    console.log(JSON.stringify(Object.fromEntries(figures.map((figure) => [figure.name, ratioOf(figure)]))));
  }
}
