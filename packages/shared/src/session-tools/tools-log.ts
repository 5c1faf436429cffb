/*
 * Makes one named logger at load, which all importers share.
 */
import { createLogger } from '../logging/debug';

export const toolsLog = createLogger('session-scoped-tools');
