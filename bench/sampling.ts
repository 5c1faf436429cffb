/*
 * Gives the benchmarks their shared tools for repeating a measurement, taking its median and
 * handing the figure to the reporter as a test attachment.
 */
import { test } from '@playwright/test';
import { FIGURE_ATTACHMENT, type Figure } from './figure';

/**
 * An unset, zero or non-numeric variable falls back to 5 rounds.
 */
export const ROUNDS = Number(process.env.OSTRAL_BENCH_ROUNDS) || 5;

export function percentile(samples: number[], share: number): number {
  // Takes the nearest rank and never averages: the median of 5 samples is the third smallest, and
  // of 4 the second. Without samples the index is -1, which leads to the error below.
  const value = samples.toSorted((a, b) => a - b)[Math.ceil(samples.length * share) - 1];
  if (value === undefined) throw new Error('Nothing was measured');
  return value;
}

export const median = (samples: number[]) => percentile(samples, 0.5);

type Sampler = (round: number) => Promise<number>;

/** The medians of work and floor. They take turns, so that a busy spell of the machine falls on both. */
export async function compare(samplers: { work: Sampler; floor: Sampler }) {
  const work: number[] = [];
  const floor: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    work.push(await samplers.work(round));
    floor.push(await samplers.floor(round));
  }
  return { work: median(work), floor: median(floor) };
}

/**
 * Times synchronous work only, since a promise that run returns is not awaited.
 */
export function timed(run: () => unknown): number {
  const began = performance.now();
  run();
  return performance.now() - began;
}

/**
 * Works only while a test is running, because test.info() throws elsewhere.
 */
export function report(figure: Figure): Promise<void> {
  return test.info().attach(FIGURE_ATTACHMENT, { body: JSON.stringify(figure) });
}
