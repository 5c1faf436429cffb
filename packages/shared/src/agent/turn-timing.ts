/*
 * Creates the turn timer's functions, with a switch read from the environment and stdout as the
 * output.
 */
import { createTurnTimer } from '@ostral/core/timing/turn-timer';

export const { logTurnStep, startTurnSpan, endTurnSpan, failTurnSpan } = createTurnTimer(
  () => process.env.OSTRAL_TURN_TIMING === '1',
  (line) => process.stdout.write(`${line}\n`),
);
