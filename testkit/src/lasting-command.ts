import { tempDir } from './temp-dir';

/** A shell command that runs until the test has ended, even when the program that ran it was killed. */
export const lastingCommand = () => `while [ -e '${tempDir()}' ]; do sleep 0.1; done`;
