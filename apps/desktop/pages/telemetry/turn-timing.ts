/*
 * Builds the turn-step logger from a `turnTiming` check and a console writer.
 */
import { createTurnTimer } from '@ostral/core/timing/turn-timer';

export const { logTurnStep: logTurnTiming } = createTurnTimer(
  () => window.ostralEnv?.turnTiming === true,
  (line) => console.info(line),
);
