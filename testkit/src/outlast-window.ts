/**
 * What a test has left to run, such as the end of a notice, can go on after the window of its file is gone, and React asks for
 * that even where nothing is drawn any more. Then this one answers.
 */
Object.assign(Object.getPrototypeOf(globalThis), { window: {} });
