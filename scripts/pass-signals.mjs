// Plain JavaScript, because a fresh clone runs it on whatever Node the machine has.

/**
 * Has an application that shares this terminal quit in order, and this process outlast it. Windows itself tells every
 * program of a terminal of a Ctrl+C and of its closing. To pass that on would end the application on the spot there.
 */
export function passSignals(app) {
  const isWindows = process.platform === 'win32';
  for (const signal of ['SIGINT', 'SIGTERM', ...(isWindows ? ['SIGHUP'] : [])])
    process.on(signal, () => isWindows || app.kill(signal));
}
